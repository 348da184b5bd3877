/** What a mentor wrote to the coder of a case. */
export interface MentorNote {
  note_id: string;
  body: string;
  author_name: string;
  institute_name?: string | null;
  created_at?: string;
  can_retract: boolean;
}

export const authorLine = ({ author_name, institute_name, created_at }: MentorNote): string =>
  `${author_name}${institute_name ? `, ${institute_name}` : ''} - ${created_at?.slice(0, 10) ?? ''}`;
