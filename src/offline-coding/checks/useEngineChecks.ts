import { useLocalSearchParams } from 'expo-router';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { isIcd11DorisEnabled } from '../../app-state/icd11Doris';
import { offlineEngine, offlineSmartvaEngine } from '../../engines/appEngines';
import { engineCheckAutoRun, runSmartVaEngineCheck, type SmartVaCheckReport } from '../../engines/smartva/engineCheck';
import { useAction } from '../../kit/useAction';
import { routeParam } from '../../shell/navigation';
import { stepLogLine } from './checkTexts';
import { describeProgress, type EngineCheckStep, runEngineCheck } from './engineSteps';

export type EngineChecks = ReturnType<typeof useEngineChecks>;

// biome-ignore lint/suspicious/noConsole: a run is followed from a connected computer
const log = (line: string) => console.log(`ICD11CHECK ${line}`);

/** Both self-checks. With `mayAutoRun`, the one that the route asks for starts by itself, once. */
export function useEngineChecks(mayAutoRun: boolean) {
  const params = useLocalSearchParams();
  const [steps, setSteps] = useState<EngineCheckStep[]>([]);
  const [progress, setProgress] = useState('');
  const [report, setReport] = useState<SmartVaCheckReport>();
  const icd11 = useAction();
  const smartva = useAction();

  async function checkIcd11(): Promise<void> {
    if (!(await isIcd11DorisEnabled())) return;
    setSteps([]);
    const stop = offlineEngine().onProgress((event) => {
      setProgress(describeProgress(event));
      log(`progress ${describeProgress(event)}`);
    });
    try {
      await runEngineCheck(offlineEngine(), (step) => {
        setSteps((before) => [...before, step]);
        log(stepLogLine(step));
      });
    } finally {
      stop();
      setProgress('');
    }
  }

  async function checkSmartVa(): Promise<void> {
    if (!(await isIcd11DorisEnabled())) return;
    setReport(undefined);
    await runSmartVaEngineCheck(offlineSmartvaEngine(), setReport);
  }

  const run = { icd11: () => void icd11.run(checkIcd11), smartva: () => void smartva.run(checkSmartVa) };

  const asked = mayAutoRun && engineCheckAutoRun(routeParam(params, 'run'), routeParam(params, 'smartva'));
  const autoRan = useRef(new Set<string>());
  const runOnce = useEffectEvent((check: keyof typeof run) => {
    if (!autoRan.current.has(check)) run[check]();
    autoRan.current.add(check);
  });
  useEffect(() => {
    if (asked) runOnce(asked);
  }, [asked]);

  return { steps, progress, report, run, running: { icd11: icd11.busy, smartva: smartva.busy } };
}
