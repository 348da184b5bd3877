// On a phone the system moves the focus between the rows of a group.
export const arrowKeys = (_role: 'radio' | 'menuitem'): object => ({});
export const tabStop = (_isStop: boolean): object => ({});
export const resultKeys: object = {};
export const resultStop: object = {};
