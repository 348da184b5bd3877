/** The day that the next dialog returns, and what it was opened with. */
export const dateDialog: { chooses: Date | null; opened: Date | null } = { chooses: null, opened: null };

export const hasDateDialog = (): boolean => true;
export async function pickNativeDate(value: Date, _limits: { min?: Date; max?: Date } = {}): Promise<Date | null> {
  dateDialog.opened = value;
  return dateDialog.chooses;
}
