import { useEffect, useMemo, useState } from 'react';
import { assertIcd11DorisEnabled } from '../../app-state/icd11Doris';
import { offlineEngine } from '../../engines/appEngines';
import { createGuidanceRequester } from '../../engines/icd11/offlineDorisEditor';
import { useLoad } from '../../lib/useLoad';
import { createDorisDemoApi, createDorisDemoEditor, DORIS_DEMO_BLANK, demoVaSid, demoWorkspace } from './demoApi';
import { describeProgress } from './engineSteps';

function useEngineStart() {
  const [retries, setRetries] = useState(0);
  const [progress, setProgress] = useState('');
  useEffect(() => offlineEngine().onProgress((event) => setProgress(describeProgress(event))), []);
  const { data, error, update } = useLoad([retries], () =>
    retries > 0 ? offlineEngine().retry() : offlineEngine().init(),
  );
  return {
    start: {
      ready: data?.ok === true,
      error: error ? 'native_error' : data?.ok === false ? data.error : '',
      progress,
      retry() {
        setProgress('');
        setRetries(retries + 1);
      },
    },
    replaceStart: update,
  };
}

export function useDorisDemo() {
  const [{ id, load }, setSelection] = useState({ id: DORIS_DEMO_BLANK, load: 0 });
  const { start, replaceStart } = useEngineStart();

  const [{ editor, api, before }] = useState(() => {
    const editor = createDorisDemoEditor(offlineEngine());
    // After a failed restart the engine stays down until it is asked to start; once blocked, it needs "Try again".
    async function before() {
      await assertIcd11DorisEnabled();
      const restart = await offlineEngine().init();
      if (!restart.ok && restart.error === 'init_blocked') replaceStart(() => restart);
    }
    return { editor, before, api: createDorisDemoApi(editor, before) };
  });

  const panel = useMemo(() => {
    const vaSid = demoVaSid(id, load);
    const request = createGuidanceRequester(editor, vaSid, before);
    return { workspace: demoWorkspace(id, load), identity: { vaSid, mode: 'coding' } as const, api, request };
  }, [id, load, editor, api, before]);

  return { id, pick: (picked: string) => setSelection({ id: picked, load: load + 1 }), start, panel };
}
