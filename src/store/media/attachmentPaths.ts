// Which attachment paths of the server the app will fetch or show. Pure: the browser front end uses it too.
const SERVER_PREFIX = '/api/v1/attachments/';
const LOCAL_REFERENCE = /^tamsel-local-attachment:[A-Za-z0-9_]+$/;
const MAX_VALUES = 300;
const MAX_DEPTH = 8;

const KINDS = {
  jpg: 'image',
  jpeg: 'image',
  png: 'image',
  gif: 'image',
  webp: 'image',
  mp3: 'audio',
  m4a: 'audio',
  wav: 'audio',
  webm: 'audio',
  amr: 'audio',
  pdf: 'document',
} as const;

type MediaExtension = keyof typeof KINDS;

export interface CollectedAttachment {
  path: string;
  label: string;
  kind: 'image' | 'audio' | 'document' | 'local';
}

function decodedSegments(path: string): string[] | null {
  if (!path.startsWith(SERVER_PREFIX) || /[\\?#]|%2f|%5c/i.test(path)) return null;
  const segments = path.slice(SERVER_PREFIX.length).split('/');
  if (segments.some((segment) => segment === '' || /%(?![0-9a-f]{2})/i.test(segment))) return null;
  try {
    return segments.map(decodeURIComponent);
  } catch {
    return null;
  }
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
const UNSAFE_IN_SEGMENT = /^\.{1,2}$|[\\/\u0000-\u001f\u007f]|%2e|%2f|%5c/i;

/** The lower-case extension of an attachment path of the server; null for any path that is not plainly one. */
export function attachmentMediaExtension(path: string): MediaExtension | null {
  const segments = decodedSegments(path);
  if (!segments || segments.some((segment) => UNSAFE_IN_SEGMENT.test(segment))) return null;
  const [first = '', , name = ''] = segments;
  const stored = segments.length === 1 && /^[0-9a-f]{32}\.[a-z0-9]+$/i.test(first);
  const legacy = segments.length === 3 && first === 'legacy' && !name.includes('..');
  if (!stored && !legacy) return null;
  const extension = (stored ? first : name).split('.').at(-1)?.toLowerCase() ?? '';
  return Object.hasOwn(KINDS, extension) ? (extension as MediaExtension) : null;
}

export function attachmentMediaKind(path: string): 'image' | 'audio' | null {
  const extension = attachmentMediaExtension(path);
  const kind = extension && KINDS[extension];
  return kind === 'image' || kind === 'audio' ? kind : null;
}

export const browserAudioSupported = (path: string): boolean => attachmentMediaKind(path) === 'audio';

function kindOf(text: string, includeLocal: boolean): CollectedAttachment['kind'] | undefined {
  const extension = attachmentMediaExtension(text);
  if (extension) return KINDS[extension];
  return includeLocal && LOCAL_REFERENCE.test(text) ? 'local' : undefined;
}

/** Finds every attachment path in answer values of any shape, up to a size no honest case has. */
export function collectPaths(
  items: readonly { value: unknown; label: string }[],
  includeLocal = false,
): { attachments: CollectedAttachment[]; truncated: boolean } {
  const attachments = new Map<string, CollectedAttachment>();
  const walked = new Set<object>();
  let values = 0;
  let truncated = false;

  const visit = (value: unknown, label: string, depth: number): void => {
    if (values >= MAX_VALUES || depth > MAX_DEPTH) {
      truncated = true;
      return;
    }
    values += 1;
    if (typeof value === 'string') {
      const kind = kindOf(value, includeLocal);
      if (kind && !attachments.has(value)) attachments.set(value, { path: value, label, kind });
    } else if (typeof value === 'object' && value !== null && !walked.has(value)) {
      walked.add(value);
      if (Array.isArray(value)) for (const member of value) visit(member, label, depth + 1);
      else
        for (const [key, member] of Object.entries(value)) visit(member, label || key.replaceAll('_', ' '), depth + 1);
    }
  };

  for (const { value, label } of items) visit(value, label, 0);
  return { attachments: [...attachments.values()], truncated };
}
