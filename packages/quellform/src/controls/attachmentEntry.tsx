/** What the image and the file control share: taking an attachment in, asking before one goes, and the messages. */
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { AttachmentProcessingError, type AttachmentValue } from '../engine/attachments';
import { controlStyles as styles } from '../theme/styles';
import { attachmentDetails, attachmentRecord, inBackground, isOnServer, useAttachmentUri } from './attachmentAnswer';
import { attachmentErrorMessage, type Taken } from './attachmentCapture';
import { type ControlProps, useHost, useServices } from './host';
import { ActionButton, ConfirmPrompt, questionId } from './parts';
import { attachmentFinishers, attachmentsUnderWay } from './pendingAnswers';
import { PhotoPreview } from './photoPreview';

/** `Source` names the ways in which the control takes an attachment in; one is busy at a time. */
export function useAttachmentEntry<Source extends string>(props: ControlProps) {
  const { question, value, messages, onAnswer } = props;
  const services = useServices(props.platform);
  const [busy, setBusy] = useState<Source>();
  const [blurry, setBlurry] = useState<Source>();
  const [asksRemoval, setAsksRemoval] = useState(false);
  const [error, setError] = useState<string>();
  /** What was taken but could not be stored. It waits until it is stored, or until another attachment is. */
  const [held, setHeld] = useState<{ source: Source; store: () => Promise<AttachmentValue> }>();
  const record = attachmentRecord(value);
  const { removeAttachment } = services;

  const takeIn = async (source: Source, acquire: () => Promise<Taken<AttachmentValue>>): Promise<boolean> => {
    setBusy(source);
    setBlurry(undefined);
    setError(undefined);
    try {
      const taken = await acquire();
      if (!taken.attachment) return true;
      if (record) await removeAttachment?.(record);
      setAsksRemoval(false);
      setHeld(undefined);
      onAnswer(taken.attachment);
      if (taken.blurry) setBlurry(source);
      return true;
    } catch (failure) {
      if (!(failure instanceof AttachmentProcessingError && failure.storeAgain)) {
        setError(attachmentErrorMessage(failure, messages));
        return false;
      }
      setHeld({ source, store: failure.storeAgain });
      throw failure.cause ?? failure;
    } finally {
      setBusy(undefined);
    }
  };
  /** Answers what is taken, also when the control has left the screen by then. */
  const take = (source: Source, acquire: () => Promise<Taken<AttachmentValue>>): Promise<boolean> => {
    const taking = takeIn(source, acquire).finally(() => attachmentsUnderWay.delete(taking));
    attachmentsUnderWay.set(taking, question.name);
    // For whoever waits for it; the control has said it.
    taking.catch(() => {});
    return taking;
  };
  const storeAgain = (): Promise<boolean> => {
    if (!held) return Promise.resolve(true);
    setHeld(undefined);
    return take(held.source, async () => ({ attachment: await held.store(), blurry: false }));
  };
  const finish = useEffectEvent(storeAgain);
  useEffect(() => {
    if (!held) return;
    const finishNow = () => finish();
    attachmentFinishers.set(finishNow, question.name);
    return () => void attachmentFinishers.delete(finishNow);
  }, [held, question.name]);
  /** Gives up what could not be stored, or else clears the answer. */
  const remove = () => {
    setAsksRemoval(false);
    setBlurry(undefined);
    setError(undefined);
    if (held) {
      setHeld(undefined);
      return;
    }
    if (record && removeAttachment) inBackground(() => removeAttachment(record));
    onAnswer();
  };
  return {
    services,
    record,
    /** Whether there is an attachment, be it the answer or one that could not be stored. */
    removable: held !== undefined || attachmentDetails(value).uri !== undefined,
    busy,
    blurry,
    asksRemoval,
    error: error ?? (held && messages.attachmentNotStored),
    take,
    storeAgain: held && !busy ? () => void storeAgain() : undefined,
    remove,
    askRemoval: () => setAsksRemoval(true),
    keep: () => setAsksRemoval(false),
    keepBlurry: () => setBlurry(undefined),
    setError,
  };
}

type Entry = ReturnType<typeof useAttachmentEntry<string>>;

interface EntryErrorProps extends Pick<ControlProps, 'question' | 'messages'> {
  entry: Pick<Entry, 'error' | 'storeAgain'>;
}

export function ErrorText({ children }: { children: ReactNode }) {
  const { Text } = useHost();
  if (!children) return null;
  return (
    <Text role="alert" aria-live="polite" style={styles.attachmentError}>
      {children}
    </Text>
  );
}

/** Why nothing was taken in; where it is still there, with another try. */
export function EntryError({ question, messages, entry }: EntryErrorProps) {
  return (
    <>
      <ErrorText>{entry.error}</ErrorText>
      {entry.storeAgain && (
        <ActionButton
          label={messages.saveAttachmentAgain}
          primary
          testID={questionId(question.name, '-store')}
          onPress={entry.storeAgain}
        />
      )}
    </>
  );
}

export function Hint({ id, children }: { id?: string | undefined; children: ReactNode }) {
  const { Text } = useHost();
  return (
    <Text id={id} style={[styles.hint, { marginTop: 8 }]}>
      {children}
    </Text>
  );
}

interface AttachmentViewProps extends Pick<ControlProps, 'question' | 'value' | 'messages'> {
  services: Entry['services'];
  /** Whether the attachment can be shown as a picture. */
  picture: boolean;
}

/** The attachment itself: its picture, or where it is instead, and its name. */
export function AttachmentView({ question, value, messages, services, picture }: AttachmentViewProps) {
  const { Text } = useHost();
  const { name } = attachmentDetails(value);
  const { address, loading, failed } = useAttachmentUri(picture ? value : undefined, services);
  const onServer = isOnServer(value, services);
  return (
    <>
      {address && (
        <PhotoPreview
          uri={address}
          label={name ?? messages.selectedImage}
          id={questionId(question.name)}
          messages={messages}
          services={services}
        />
      )}
      {!address && !loading && onServer && <Hint>{services.savedOnServerLabel}</Hint>}
      {name !== undefined && <Text style={styles.attachmentName}>{name}</Text>}
      {failed && !onServer && <ErrorText>{messages.savedImageLoadFailed}</ErrorText>}
    </>
  );
}

interface AttachmentPromptsProps extends Pick<ControlProps, 'question' | 'messages'> {
  entry: Pick<Entry, 'blurry' | 'asksRemoval' | 'keepBlurry' | 'keep' | 'remove'>;
  retake: () => void;
  /** What the attachment is called in a sentence. */
  kind: string;
  removeLabel: string;
}

export function AttachmentPrompts(props: AttachmentPromptsProps) {
  const { question, messages, entry, retake, kind, removeLabel } = props;
  return (
    <>
      {entry.blurry !== undefined && (
        <ConfirmPrompt
          testID={questionId(question.name, '-blurry')}
          prompt={messages.blurryPhoto}
          confirmLabel={messages.retakePhoto}
          cancelLabel={messages.keepPhoto}
          confirmTone="primary"
          onConfirm={retake}
          onCancel={entry.keepBlurry}
        />
      )}
      {entry.asksRemoval && (
        <ConfirmPrompt
          testID={questionId(question.name, '-confirm')}
          prompt={messages.confirmRemoveAttachment(kind)}
          confirmLabel={removeLabel}
          cancelLabel={messages.keepAttachment(kind)}
          onConfirm={entry.remove}
          onCancel={entry.keep}
        />
      )}
    </>
  );
}
