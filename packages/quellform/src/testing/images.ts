/** Pictures of which only the header is real: it tells their type and size. */
const uint16 = (value: number) => [value >> 8, value & 255];

const withHeader = (header: number[], size: number) => {
  const bytes = new Uint8Array(size);
  bytes.set(header);
  return bytes;
};

const PNG_START = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a, 0, 0, 0, 13, 0x49, 0x48, 0x44, 0x52];

export const png = (width: number, height: number) =>
  withHeader([...PNG_START, 0, 0, ...uint16(width), 0, 0, ...uint16(height)], 64);

const FRAME = 0xc2;

/** An APP0 segment, a filling byte, the frame header and `size` bytes altogether. */
export const jpeg = (width: number, height: number, size = 40, marker = FRAME) => {
  const segment = [0xff, 0xe0, 0, 4, 1, 2, 0xff];
  const frame = [0xff, marker, 0, 11, 8, ...uint16(height), ...uint16(width)];
  return withHeader([0xff, 0xd8, ...segment, ...frame], size);
};
