/** A phone screen has no document title. */
export function useDemoDocumentTitle(_title?: string): void {}
