// A photo, a recording and a document for the made-up interviews. Each is made once per process, at its first use.
import { encode } from 'jpeg-js';
import { sha256 } from '../practice';

/**
 * The drawing below uses fixed coordinates that fit this size, such as the border at 460 and 616.
 * Another size needs them changed as well.
 */
const PHOTO = { width: 480, height: 640 };
const SOUND = { rate: 8000, seconds: 4 };

/** A clinic card with a heading, scribbled lines and a stamp: one sees which way is up. */
function photo(): Uint8Array {
  const { width, height } = PHOTO;
  // The first test that matches wins, so the border covers the heading, and the stamp covers the
  // writing.
  const colourAt = (x: number, y: number): number[] => {
    if (x < 20 || x > 460 || y < 24 || y > 616) return [112, 88, 64];
    const isCross = Math.min(Math.abs(x - 70), Math.abs(y - 70)) < 8 && Math.hypot(x - 70, y - 70) < 28;
    if (y < 116) return isCross ? [255, 255, 255] : [24, 108, 120];
    const fromStamp = Math.hypot(x - 360, y - 530);
    if (Math.abs(fromStamp - 56) < 3 || Math.abs(fromStamp - 42) < 1.5) return [170, 50, 70];
    // Rows are 44 pixels high from y = 130 on. For y = 200 the line is floor(70 / 44) = 1, and its
    // ruled base lies at 166 + 44 = 210.
    const line = Math.floor((y - 130) / 44);
    const base = 166 + line * 44;
    const isWord = x > 44 && x < 430 - ((line * 67) % 150) && Math.sin(x / 13 + line * 2) > -0.85;
    const pen = base - 12 + 6 * Math.sin(x / 2.3) * Math.sin(x / 7.1 + line);
    if (line >= 0 && line < 7 && isWord && Math.abs(y - pen) < 2) return [36, 52, 128];
    return y === base ? [190, 198, 206] : [250, 247, 236];
  };
  // Four bytes a pixel. colourAt gives three of them; the fourth stays zero, as a JPEG keeps no
  // transparency.
  const data = new Uint8Array(width * height * 4);
  for (let at = 0; at < width * height; at += 1) data.set(colourAt(at % width, Math.floor(at / width)), at * 4);
  return encode({ width, height, data }, 60).data;
}

/** A soft tune in place of a voice. */
function recording(): Uint8Array {
  const { rate, seconds } = SOUND;
  const notes = [262, 330, 392, 330, 294, 349, 330, 262];
  // A header of 44 bytes and one byte for each of the 32000 samples.
  const wave = Buffer.alloc(44 + rate * seconds);
  // The four blanks hold the place of a size that is written over them at offset 4.
  wave.write('RIFF    WAVEfmt ');
  wave.write('data', 36);
  // The sizes, and the format: PCM, one channel, eight bits.
  const header = { 4: wave.length - 8, 16: 16, 20: 0x10001, 24: rate, 28: rate, 32: 0x80001, 40: wave.length - 44 };
  // The keys are byte offsets. Two values each fill a pair of 16-bit fields: 0x10001 is format 1
  // and one channel, 0x80001 is one byte a sample and eight bits.
  for (const [at, value] of Object.entries(header)) wave.writeUInt32LE(value, Number(at));
  for (let sample = 0; sample < rate * seconds; sample += 1) {
    // Eight notes in four seconds make two beats a second: sample 6000 is at 1.5, halfway through
    // the second note.
    const beat = (sample / rate) * (notes.length / seconds);
    const pitch = notes[Math.floor(beat)] ?? 0;
    // 128 is silence in unsigned eight-bit sound. The first sine fades each note in and out, so
    // the change of pitch makes no click.
    wave[44 + sample] = 128 + 40 * Math.sin(Math.PI * (beat % 1)) * Math.sin((2 * Math.PI * pitch * sample) / rate);
  }
  return wave;
}

/**
 * Counts characters where a PDF wants bytes, which holds only while all the text is ASCII. Any
 * other letter would make the stream length or the offsets wrong.
 */
function document(): Uint8Array {
  const page =
    'BT /F1 20 Tf 72 760 Td (Certificate of death, for practice) Tj /F1 12 Tf 0 -36 Td ' +
    '(This page stands for a document that a family showed. Nobody in it is real.) Tj ET';
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${page.length} >>\nstream\n${page}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ];
  let text = '%PDF-1.4\n';
  let table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n`;
  objects.forEach((object, at) => {
    // The offset must be noted before the object is added. The first object starts at 9, right
    // after the version line.
    table += `${String(text.length).padStart(10, '0')} 00000 n \n`;
    text += `${at + 1} 0 obj\n${object}\nendobj\n`;
  });
  return Buffer.from(
    `${text}${table}trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${text.length}\n%%EOF\n`,
  );
}

/**
 * The keys serve as file extensions too. Only the functions are listed here, so nothing is drawn
 * until mediaFile asks for it.
 */
const KINDS = {
  jpg: { make: photo, answer: { mimeType: 'image/jpeg', processed: true, ...PHOTO } },
  wav: { make: recording, answer: { mimeType: 'audio/wav', processed: true, durationMs: SOUND.seconds * 1000 } },
  pdf: {
    make: document,
    answer: {
      mimeType: 'application/pdf',
      processed: false,
      originalRetained: true,
      serverSideValidationRequired: true,
    },
  },
};
export type MediaKind = keyof typeof KINDS;

const made = new Map<MediaKind, { base64: string; sha256: string; size: number }>();

/** The stored file, and the answer that refers to it. */
export function mediaFile(kind: MediaKind, id: string) {
  const { make, answer } = KINDS[kind];
  // All files of a kind share the same bytes; only their ids and names differ.
  let file = made.get(kind);
  if (!file) {
    const bytes = make();
    file = { base64: Buffer.from(bytes).toString('base64'), sha256: sha256(bytes), size: bytes.length };
    made.set(kind, file);
  }
  // The size belongs in the answer only, so it is kept out of the stored record.
  const { size, ...stored } = file;
  const name = `${id.replaceAll('-', '')}.${kind}`;
  return {
    stored: { attachment_id: id, file_name: name, mime_type: answer.mimeType, ...stored },
    answer: { id, uri: `vir-ur-attachment:${id}`, name, originalName: `practice.${kind}`, size, ...answer },
  };
}
