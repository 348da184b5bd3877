import { Redirect } from 'expo-router';

export default function FormRoute() {
  return <Redirect href="/collection" />;
}
