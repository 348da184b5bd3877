/*
 * Gives BrowserOnly ToTrainingReview, where its sibling routes give it a screen.
 */
import { ToTrainingReview } from '../../src/boot/browserScreens';
import { BrowserOnly } from '../../src/boot/routeViews';

export default function TrainingReviewRoute() {
  return <BrowserOnly Screen={ToTrainingReview} />;
}
