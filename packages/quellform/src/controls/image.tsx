/** The control for photographs, scanned pages, drawings and signatures. */
import type { QuestionRecord } from '../engine/types';
import type { DrawingMode } from '../platformServices';
import { controlStyles as styles } from '../theme/styles';
import { attachmentDetails, isOnServer } from './attachmentAnswer';
import { acquireProcessedImage, type ImageSource, imagePickerFor } from './attachmentCapture';
import { AttachmentPrompts, AttachmentView, EntryError, Hint, useAttachmentEntry } from './attachmentEntry';
import { type ControlProps, useHost } from './host';
import { ActionButton, IconButton, questionId } from './parts';
import { hasAppearance } from './questionReading';

/** Questions whose picture is a page of paper. */
const documentScanNames = /^(?:imagenarr|md_im\d+|ds_im\d+)$/;

/**
 * A question with both appearances is a signature, because that test comes first. Undefined means
 * that the picture is taken or chosen, not drawn.
 */
const drawModeOf = (question: QuestionRecord): DrawingMode | undefined => {
  if (hasAppearance(question, 'signature')) return 'signature';
  return hasAppearance(question, 'draw') ? 'draw' : undefined;
};

/**
 * Works in one of two ways, set by `drawMode`: a single drawing button, or the camera and library
 * buttons with a scan button for some questions. Both lead through `choose` to `entry.take`, whose
 * state drives the labels, errors and prompts.
 */
export function ImagePicker(props: ControlProps) {
  const { question, value, data, messages, issues } = props;
  const { View } = useHost();
  const entry = useAttachmentEntry<ImageSource>(props);
  const { services, busy, blurry } = entry;
  const drawMode = drawModeOf(question);
  const readOnly = question.readOnly ?? false;
  // An answer counts as a picture once it has a URI. This switches the labels from a first entry
  // to a replacement, such as from `sign` to `reSign`.
  const hasImage = attachmentDetails(value).uri !== undefined;
  const id = (suffix: string) => questionId(question.name, suffix);
  // True when pictures can be neither taken nor chosen and the present one is not on the server.
  // The hint further asks that drawing be unavailable, since a device that can draw may still
  // answer some questions.
  const explains = !services.captureImage && !services.selectImage && !isOnServer(value, services);

  // Called by the buttons and by the retake prompt, so it tests for a read-only question and a
  // missing picker itself. In either case it ends before `take`, leaving the entry as it was.
  const choose = (source: ImageSource) => {
    const pick = imagePickerFor(source, services, drawMode);
    if (readOnly || !pick) return;
    // The last argument is false for a drawing and true for the camera, the library and the
    // scanner, so drawings are processed differently from photographs.
    void entry.take(source, () => acquireProcessedImage(pick, { services, question, data }, source !== 'draw'));
  };
  // Unlike the file control, this one draws the camera, library and drawing buttons even when
  // their service is missing, and `available` then disables them. The test ID comes from the
  // source, giving for instance "-camera" or "-library" after the question's name.
  const button = (source: ImageSource, available: boolean) => ({
    invalid: issues.length > 0,
    disabled: readOnly || busy !== undefined || !available,
    busy: busy === source,
    testID: id(`-${source}`),
    onPress: () => choose(source),
  });

  // Keyed by drawing mode, so a new `DrawingMode` would need its own entry here to get a label.
  const drawLabels = {
    signature: hasImage ? messages.reSign : messages.sign,
    draw: hasImage ? messages.redraw : messages.draw,
  };
  // The pattern must match the whole name: "md_im3" gets a scan button, while "md_im" and
  // "md_im3_a" do not. As the button is drawn just when the service exists, it passes `true` for
  // its availability.
  const scans = !drawMode && services.scanDocument !== undefined && documentScanNames.test(question.name);
  const libraryLabel = hasImage ? messages.replaceImage : messages.chooseImage;

  // One button is primary in either mode: the drawing button, or else the scan button if there is
  // one and the camera if not. The retake prompt repeats the source stored in `blurry`, and does
  // nothing when that is unset.
  return (
    <>
      <AttachmentView {...{ question, value, messages, services }} picture />
      <EntryError {...{ question, messages, entry }} />
      {explains && !services.captureDrawing && <Hint id={id('-unavailable')}>{messages.imageUnavailable}</Hint>}
      <View style={styles.actionRow}>
        {drawMode && (
          <ActionButton
            {...button('draw', services.captureDrawing !== undefined)}
            label={drawLabels[drawMode]}
            primary
          />
        )}
        {scans && (
          <ActionButton
            {...button('scan', true)}
            icon="scan"
            label={busy === 'scan' ? messages.openingScanner : messages.scanDocument}
            primary
          />
        )}
        {!drawMode && (
          <>
            <ActionButton
              {...button('camera', services.captureImage !== undefined)}
              icon="camera"
              label={busy === 'camera' ? messages.openingCamera : messages.camera}
              primary={!scans}
              describedBy={explains ? id('-unavailable') : undefined}
            />
            <ActionButton
              {...button('library', services.selectImage !== undefined)}
              icon="gallery"
              label={busy === 'library' ? messages.openingImages : libraryLabel}
            />
          </>
        )}
        {entry.removable && !readOnly && (
          <IconButton
            icon="delete"
            label={messages.removeImage}
            danger
            testID={id('-remove')}
            onPress={entry.askRemoval}
          />
        )}
      </View>
      {entry.removable && (
        <AttachmentPrompts
          {...{ question, messages, entry }}
          kind={messages.selectedImage.toLowerCase()}
          removeLabel={messages.removeImage}
          retake={() => blurry && choose(blurry)}
        />
      )}
    </>
  );
}
