// Opens some pages as the app's router does, for tests that go from screen to screen.
import { render } from '@testing-library/react';
import { ExpoRoot } from 'expo-router';
import type { ReactNode } from 'react';

export type TestPages = Record<string, () => ReactNode>;

/** The pages by route; "_layout" is what stands around them. */
export function openPages(pages: TestPages, location: string): void {
  const files = new Map(Object.entries(pages).map(([route, page]) => [`./${route}.tsx`, { default: page }]));
  const context = Object.assign((file: string) => files.get(file), {
    keys: () => [...files.keys()],
    resolve: (file: string) => file,
    id: 'test-pages',
  });
  render(<ExpoRoot context={context} location={location} />);
}
