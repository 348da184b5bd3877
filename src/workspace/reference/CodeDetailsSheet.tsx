import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import type { WorkspaceIdentity } from '../../coding/contracts/workspace';
import type { CaseApi } from '../../coding/workspaceApi';
import { Alert, Body, Button, Card, CardTitle, gap, Muted, Separator, useUi } from '../../kit/desk/formKit';
import { errorText } from '../../kit/errorText';
import { ModalWindow } from '../../kit/ModalWindow';
import { useLoad } from '../../lib/useLoad';
import { VaCauseSummary } from './AssociatedVaCodes';
import { useVaDefinition } from './useVaDefinition';

export interface CodeDetailsSheetProps {
  api: Pick<CaseApi, 'getDorisCodeInfo' | 'getVaDefinitionForIcd'>;
  identity: WorkspaceIdentity;
  code: string;
  onClose: () => void;
}

export function CodeDetailsSheet({ api, identity: { vaSid }, code, onClose }: CodeDetailsSheetProps) {
  const { t } = useUi();
  const info = useLoad([api, vaSid, code], () => api.getDorisCodeInfo(vaSid, code), { errorText });
  const item = info.data?.item;
  const found = useVaDefinition(api, code);
  return (
    <ModalWindow label="ICD-11 details" onClose={onClose}>
      <View style={[sheet.backdrop, { backgroundColor: t.scrim }]}>
        <Pressable accessibilityLabel="Close details" tabIndex={-1} onPress={onClose} style={StyleSheet.absoluteFill} />
        <Card testID="icd-details-sheet" style={sheet.card}>
          <ScrollView style={sheet.scroll} contentContainerStyle={{ gap: gap.sm }}>
            <CardTitle>{item?.title || 'ICD-11 details'}</CardTitle>
            {item && (
              <>
                <Body>Code: {item.code}</Body>
                <Muted>WHO URI: {item.uri}</Muted>
                {item.release ? <Muted>Release: {item.release}</Muted> : null}
                <Muted>
                  {item.postcoordination
                    ? 'Postcoordination is available for this code.'
                    : 'No postcoordination for this code.'}
                </Muted>
              </>
            )}
            {found !== undefined && (
              <>
                <Separator />
                <VaCauseSummary found={found} />
              </>
            )}
            {info.error ? <Alert variant="destructive">{info.error.text}</Alert> : !item && <Muted>Loading…</Muted>}
          </ScrollView>
          <Button variant="outline" label="Close details" accessibilityLabel="Close ICD-11 details" onPress={onClose} />
        </Card>
      </View>
    </ModalWindow>
  );
}

const sheet = StyleSheet.create({
  backdrop: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: gap.lg },
  card: { width: '100%', maxWidth: 520, maxHeight: '90%' },
  scroll: { flexGrow: 0, flexShrink: 1 },
});
