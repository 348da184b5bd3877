import { Redirect } from 'expo-router';

export default function EnrolRoute() {
  return <Redirect href="/" />;
}
