/*
 * Sends a visitor of this path to the collection in the browser.
 */
import { Redirect } from 'expo-router';

export default function RegisterRoute() {
  return <Redirect href="/collection" />;
}
