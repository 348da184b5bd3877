import { type ComponentType, useEffect, useState } from 'react';

/**
 * A screen that few users open: its code is loaded when it is first shown. Like React's `lazy`, but the screen shows as
 * soon as it is there: `Suspense` keeps what it shows meanwhile for 300 ms, even on a phone that has the code at hand.
 */
export function lazyScreen<Props extends object>(load: () => Promise<ComponentType<Props>>, Waiting: ComponentType) {
  let Loaded: ComponentType<Props> | undefined;
  return function LazyScreen(props: Props) {
    const [, setArrived] = useState(Loaded !== undefined);
    useEffect(() => {
      // Another one of this screen may have loaded it since this one was rendered.
      if (Loaded) return setArrived(true);
      load().then(
        (screen) => {
          Loaded = screen;
          setArrived(true);
        },
        (failure) =>
          setArrived(() => {
            throw failure; // as if the screen itself had failed
          }),
      );
    }, []);
    return Loaded ? <Loaded {...props} /> : <Waiting />;
  };
}
