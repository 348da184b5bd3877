import { Fragment } from 'react';
import { RootLayout } from '../shell/RootLayout';
import { syncServices } from './syncServices';

// Only the phone preview has the galleries; from every other build the line drops out.
const Frame = process.env.EXPO_PUBLIC_PHONE_PREVIEW
  ? (require('../gallery/galleries') as typeof import('../gallery/galleries')).GalleryOrApp
  : Fragment;

export const AppLayout = () => (
  <Frame>
    <RootLayout services={syncServices} />
  </Frame>
);
