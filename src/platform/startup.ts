// The phone needs nothing before the app starts.
export {};
