/** Path under which the preview's pages lie. */
export const previewBase = '/phone';
