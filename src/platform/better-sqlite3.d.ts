/**
 * Gives the cipher variant of the SQLite driver the types of `better-sqlite3`.
 */
declare module 'better-sqlite3-multiple-ciphers' {
  export { default } from 'better-sqlite3';
}
