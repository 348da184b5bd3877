// On a phone the system moves the focus between radio rows.
export const radioGroupKeys: object = {};
export const radioTabStop = (_isStop: boolean): object => ({});
