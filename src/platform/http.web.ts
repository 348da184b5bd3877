export const httpFetch = (url: string, init?: RequestInit): Promise<Response> => fetch(url, init);
