import { Redirect } from 'expo-router';

export default function WorklistRoute() {
  return <Redirect href="/collection" />;
}
