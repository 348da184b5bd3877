/*
 * Sends a visitor of this path to the root in the browser.
 */
import { Redirect } from 'expo-router';

export default function DemoRoute() {
  return <Redirect href="/" />;
}
