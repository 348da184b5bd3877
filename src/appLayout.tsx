import { RootLayout } from './shell/RootLayout';
import { syncServices } from './syncServices';

export const AppLayout = () => <RootLayout services={syncServices} />;
