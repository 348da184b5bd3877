export * from './webCrypto';
