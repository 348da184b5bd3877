/** The control for documents: a PDF, or where the question allows it a picture too. */
import { controlStyles as styles } from '../theme/styles';
import { attachmentDetails, inBackground, isOnServer } from './attachmentAnswer';
import { acquireFile, acquireProcessedImage, scanOrCamera } from './attachmentCapture';
import { AttachmentPrompts, AttachmentView, EntryError, Hint, useAttachmentEntry } from './attachmentEntry';
import { type ControlProps, useHost } from './host';
import { ActionButton, IconButton, questionId } from './parts';
import { hasAppearance } from './questionReading';

/**
 * The source also serves as a key: `busy` names the one at work, and `blurry` the one to use again
 * for a retake.
 */
type FileSource = 'scan' | 'camera' | 'files';

/** How long a new window may take to read a document before its address is given back. */
const OPENING_MS = 60_000;

/** Only a browser opens windows. */
const opensWindows = () => typeof window !== 'undefined' && typeof window.open === 'function';

/**
 * Each button starts `choose`, which hands the work to `entry.take`; the entry then supplies the
 * busy state, errors and prompts drawn here. Which buttons exist depends on the question's
 * appearance and on the services at hand.
 */
export function FilePicker(props: ControlProps) {
  const { question, value, data, messages, issues } = props;
  const { View } = useHost();
  const entry = useAttachmentEntry<FileSource>(props);
  const { services, record, busy, blurry } = entry;
  const { selectFile, resolveAttachmentUri, releaseAttachmentUri } = services;
  const readOnly = question.readOnly ?? false;
  const imagesToo = hasAppearance(question, 'image-or-pdf');
  const kind = imagesToo ? messages.attachment : messages.pdf;
  const { uri, mimeType } = attachmentDetails(value);
  const hasFile = uri !== undefined;
  const isImage = mimeType?.startsWith('image/') ?? false;
  // Explains why no file can be chosen, unless the answer is already on the server. The same flag
  // ties the hint to the file button through `describedBy`, so the two must change together.
  const explains = !selectFile && !isOnServer(value, services);
  const id = (suffix = '') => questionId(question.name, suffix);

  // The read-only check is repeated here although the buttons are disabled, because the retake
  // prompt calls this function without passing through a button.
  const choose = (source: FileSource) => {
    if (readOnly) return;
    const request = { services, question, data };
    if (source === 'files') {
      if (selectFile) void entry.take(source, () => acquireFile(selectFile, request, imagesToo));
      return;
    }
    // Scans and photographs go through image processing, while a chosen file takes its own path
    // above with `imagesToo` telling whether pictures are allowed. If no picker is available
    // nothing starts, and the entry does not become busy.
    const pick = source === 'scan' ? scanOrCamera(services) : services.captureImage;
    if (pick) void entry.take(source, () => acquireProcessedImage(pick, request, true));
  };
  // Asks for an address of the stored attachment and opens it in a new window. A missing address
  // is thrown into the same `catch` as a failed lookup, so both end in one message. With
  // `noopener`, `window.open` returns null even on success, so its result tells nothing.
  const open = async () => {
    if (!record || !resolveAttachmentUri) return;
    try {
      const address = await resolveAttachmentUri(record);
      if (!address) throw new Error('The attachment is not here');
      window.open(address, '_blank', 'noopener');
      // The address is released 60 seconds later, not at once, since the new window loads it after
      // this function has ended. A service without a release function simply skips this.
      if (releaseAttachmentUri) setTimeout(() => inBackground(() => releaseAttachmentUri(address)), OPENING_MS);
    } catch {
      entry.setError(messages.savedImageLoadFailed);
    }
  };

  // Any source at work disables all three buttons, but marks just its own as busy. While the
  // camera is open, for example, the scan and file buttons are disabled without showing progress.
  const button = (source: FileSource) => ({
    invalid: issues.length > 0,
    disabled: readOnly || busy !== undefined,
    busy: busy === source,
    onPress: () => choose(source),
  });
  // Both need the question to allow pictures and the service to exist. When neither button is
  // drawn, the file button becomes the primary one.
  const scans = imagesToo && services.scanDocument !== undefined;
  const photographs = imagesToo && services.captureImage !== undefined;
  const fileLabel = hasFile ? messages.replaceAttachment(kind) : messages.chooseAttachment(kind);

  // The file button sets `disabled` after spreading `button('files')`, so that a missing
  // `selectFile` counts too; the other way round the spread would undo it. Opening in a window is
  // offered for files that are not pictures, as those are given to `AttachmentView` as a picture.
  return (
    <>
      <AttachmentView {...{ question, value, messages, services }} picture={isImage} />
      {explains && <Hint id={id('-unavailable')}>{messages.fileUnavailable}</Hint>}
      <View style={styles.actionRow}>
        {scans && (
          <ActionButton
            {...button('scan')}
            icon="scan"
            label={busy === 'scan' ? messages.openingScanner : messages.scanDocument}
            primary
            testID={id('-scan')}
          />
        )}
        {photographs && (
          <ActionButton
            {...button('camera')}
            icon="camera"
            label={busy === 'camera' ? messages.openingCamera : messages.camera}
            testID={id('-camera')}
          />
        )}
        <ActionButton
          {...button('files')}
          disabled={readOnly || busy !== undefined || !selectFile}
          icon="attach"
          label={busy === 'files' ? messages.openingFiles : fileLabel}
          primary={!scans && !photographs}
          describedBy={explains ? id('-unavailable') : undefined}
          testID={id()}
        />
        {hasFile && !isImage && resolveAttachmentUri && opensWindows() && (
          <ActionButton
            icon="attach"
            label={messages.openAttachment(kind)}
            disabled={busy !== undefined}
            testID={id('-open')}
            onPress={() => void open()}
          />
        )}
        {entry.removable && !readOnly && (
          <IconButton
            icon="delete"
            label={messages.removeAttachment(kind)}
            danger
            testID={id('-remove')}
            onPress={entry.askRemoval}
          />
        )}
      </View>
      <EntryError {...{ question, messages, entry }} />
      {entry.removable && (
        <AttachmentPrompts
          {...{ question, messages, entry }}
          kind={kind}
          removeLabel={messages.removeAttachment(kind)}
          retake={() => blurry && choose(blurry)}
        />
      )}
    </>
  );
}
