// The HTTP client. Callers sort its failures in src/server/network.

export const httpFetch: (url: string, init?: RequestInit) => Promise<Response> = (url, init) => fetch(url, init);
