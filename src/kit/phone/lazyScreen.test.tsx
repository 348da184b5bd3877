/*
 * Opens one lazy screen three times, with a loader that first fails, then succeeds and would fail
 * again if asked a third time.
 */
import { render, screen } from '@testing-library/react';
import { Component, type ReactNode } from 'react';
import { Text } from 'react-native';
import { lazyScreen } from './lazyScreen';

/**
 * Shows the message of an error thrown below it, which makes the failed loading visible as text.
 */
class Boundary extends Component<{ children: ReactNode }> {
  override state = { failure: '' };
  static getDerivedStateFromError = ({ message }: Error) => ({ failure: message });
  override render = () => this.state.failure || this.props.children;
}

test('a screen that cannot be loaded fails like any other, and is asked for again when it is next opened', async () => {
  const answers = [Promise.reject(new Error('No connection')), Promise.resolve(({ name = '' }) => <Text>{name}</Text>)];
  const Page = lazyScreen<{ name?: string }>(
    () => answers.shift() ?? Promise.reject(new Error('Loaded once more')),
    () => <Text>Opening</Text>,
  );
  const open = (name: string) =>
    render(
      <Boundary>
        <Page name={name} />
      </Boundary>,
    );

  const first = open('first');
  screen.getByText('Opening');
  await screen.findByText('No connection');
  first.unmount();
  const second = open('second');
  await screen.findByText('second');
  second.unmount();
  // Found without waiting: the screen loaded for the second opening is kept outside the component,
  // so the first render has it.
  open('third');
  screen.getByText('third');
});
