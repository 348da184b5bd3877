/** Loads the questionnaire's runtime once for the page. After a failure the next caller tries again. */
type Runtime = typeof import('./whoRuntime');
/** The questionnaire's engine and its browser form. */
export type WhoRuntime = Runtime['web'];

export function createWhoRuntimeLoader<Loaded extends { core: unknown; web: unknown } = Runtime>(
  importer: () => Promise<Loaded> = () => import('./whoRuntime') as unknown as Promise<Loaded>,
) {
  let loading: Promise<Loaded> | undefined;
  const load = () => {
    if (loading) return loading;
    const attempt = importer();
    loading = attempt;
    attempt.catch(() => {
      if (loading === attempt) loading = undefined;
    });
    return attempt;
  };
  return {
    loadWhoCoreRuntime: async (): Promise<Loaded['core']> => (await load()).core,
    loadWhoWebRuntime: async (): Promise<Loaded['web']> => (await load()).web,
  };
}

export const { loadWhoCoreRuntime, loadWhoWebRuntime } = createWhoRuntimeLoader();
