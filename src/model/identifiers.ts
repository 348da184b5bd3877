/** One identifier that a project defines, as the server lists it. */
export interface IdentifierType {
  code: string;
  label: string;
  min_length?: number | null | undefined;
  max_length?: number | null | undefined;
  char_type?: string | null | undefined;
  /** Regular expression for the whole value. */
  pattern?: string | null | undefined;
  example?: string | null | undefined;
  required_at_report?: boolean | undefined;
  required_at_registration?: boolean | undefined;
  /** Lowest first. */
  sort_order?: number | undefined;
}

/** An identifier in a case record. Whoever may not see values gets `present` instead. */
export interface CaseIdentifierEntry {
  code: string;
  label: string;
  value?: string | null | undefined;
  present?: boolean | undefined;
}
