import { useLayoutEffect, useMemo, useRef } from 'react';
import { View } from 'react-native';
import type { WorkspaceIdentity } from '../../coding/contracts/workspace';
import type { WorkspaceTransport } from '../../coding/workspaceApi';
import { useUi } from '../../kit/desk/formKit';
import { ModalWindow } from '../../kit/ModalWindow';
import { IcdPicker } from './IcdPicker';
import {
  createPickerBridge,
  type PickerApi,
  type PickerBridge,
  type PickerChoice,
  type PickerInit,
} from './pickerBridge';

export interface IcdPickerModalProps {
  init: PickerInit;
  /** `api` and `request` are compared by identity. */
  api: PickerApi;
  request: WorkspaceTransport;
  identity: WorkspaceIdentity;
  /** A change of this or of `requestGeneration` cancels all that the picker has under way. */
  revision: number;
  requestGeneration?: number | undefined;
  onForbidden: () => void;
  /** The host closes the modal once it has taken a code or a text. */
  onSelect: (choice: PickerChoice) => void;
  onUncoded: (text: string) => void;
  onClose: () => void;
}

export function IcdPickerModal(props: IcdPickerModalProps) {
  const { init, api, request, identity, revision, requestGeneration = 0, onClose } = props;
  const { vaSid, mode } = identity;
  const { t } = useUi();
  const shown = useRef<{ props: IcdPickerModalProps; bridge: PickerBridge } | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new revision or generation voids what the bridge verified
  const bridge = useMemo(() => {
    const created: PickerBridge = createPickerBridge({
      api,
      request,
      identity: { vaSid, mode },
      revision: () => revision,
      isActive: () => shown.current?.bridge === created,
      allowUncoded: () => shown.current?.props.init.allowUncoded,
      onForbidden: () => shown.current?.props.onForbidden(),
      onSelect: (choice) => shown.current?.props.onSelect(choice),
      onUncoded: (text) => shown.current?.props.onUncoded(text),
      onClose: () => shown.current?.props.onClose(),
    });
    return created;
  }, [api, request, vaSid, mode, revision, requestGeneration]);

  // Before the picker's own effects, which send their first requests.
  useLayoutEffect(() => {
    shown.current = { props, bridge };
    return () => {
      shown.current = null;
    };
  });

  function close() {
    bridge.dispose();
    onClose();
  }

  return (
    <ModalWindow label={init.title} animation="slide" onClose={close}>
      <View style={{ flex: 1, backgroundColor: t.scrim }}>
        <IcdPicker
          init={init}
          revision={revision}
          generation={requestGeneration}
          onMessage={bridge.handle}
          onClose={close}
        />
      </View>
    </ModalWindow>
  );
}
