// The browser front end has no work to do before its first page.
export {};
