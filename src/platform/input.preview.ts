// The back key is the panel's, with Escape as its twin. The tester has a real keyboard, as everybody at a browser has.
export { hideKeyboard, keyboardDismissMode, keyboardVisible, onKeyboard } from './input.web';
export { onBackKey, pressBack } from './preview/backKey';
