import { acceptedServerOrigin, isDemoServer, manualServerAddress, parseScannedQr } from './accountServer';

const SERVER = 'https://north.tamsel.example';

test('only bare https addresses of the operator are servers', () => {
  expect(acceptedServerOrigin(` https://North.Tamsel.example:443/ `)).toBe(SERVER);
  expect(acceptedServerOrigin('https://tamsel.example')).toBe('https://tamsel.example');
  for (const refused of [
    'north.tamsel.example',
    'http://north.tamsel.example',
    `${SERVER}:8443`,
    `${SERVER}/api`,
    `${SERVER}?a=1`,
    `${SERVER}#a`,
    'https://me:pw@north.tamsel.example',
    'https://eviltamsel.example',
    'https://tamsel.example.evil.example',
    'https://-north.tamsel.example',
    'https://north..tamsel.example',
  ]) {
    expect([refused, acceptedServerOrigin(refused)]).toEqual([refused, null]);
  }
});

test('a typed host gets its scheme, and a scheme that was typed stays', () => {
  expect([' north.tamsel.example ', '', 'http://a.example'].map(manualServerAddress)).toEqual([
    SERVER,
    '',
    'http://a.example',
  ]);
  expect([isDemoServer('HTTPS://DEMO.TAMSEL.EXAMPLE'), isDemoServer(SERVER), isDemoServer(null)]).toEqual([
    true,
    false,
    false,
  ]);
});

describe('scanned codes', () => {
  const enrol = { v: 1, server: SERVER, enroll: 'ABCD-1234', project: 'P1' };
  const signIn = { v: 1, server: SERVER, sign_in: 'a'.repeat(16) };

  test('are read, also with the quotation marks of a text processor', () => {
    const code = { kind: 'enroll', server: SERVER, code: 'ABCD-1234', project: 'P1' };
    expect(parseScannedQr(JSON.stringify(enrol))).toEqual(code);
    expect(parseScannedQr(JSON.stringify(enrol).replaceAll('"', '\u201d'))).toEqual(code);
    expect(parseScannedQr(JSON.stringify(signIn))).toEqual({ kind: 'sign_in', server: SERVER, token: signIn.sign_in });
  });

  test.each([
    ['a web address', 'https://a.example', 'errBadQr'],
    ['a list', '[1]', 'errBadQr'],
    ['a version as text', { ...enrol, v: '1' }, 'errBadQr'],
    ['a short code for a foreign server', { ...enrol, enroll: 'ABC-123', server: 'https://a.example' }, 'errBadQr'],
    ['a foreign server', { ...enrol, server: 'https://a.example' }, 'errServerNotAllowed'],
    ['a short token', { ...signIn, sign_in: 'a'.repeat(15) }, 'errBadQr'],
    ['no token', { ...signIn, sign_in: null }, 'errBadQr'],
    ['a sign-in at a foreign server', { ...signIn, server: 'https://a.example' }, 'errServerNotAllowed'],
  ])('are refused: %s', (_, code, key) => {
    const scan = () => parseScannedQr(typeof code === 'string' ? code : JSON.stringify(code));
    expect(scan).toThrow(expect.objectContaining({ name: 'EnrolmentError', key }));
  });
});
