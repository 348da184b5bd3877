/** The colours of the questionnaire form: the built-in themes, and the way in which a host hands down its own. */
import { createContext, useContext } from 'react';

export interface FormTheme {
  primary: string;
  onPrimary: string;
  primarySoft: string;
  accent: string;
  surface: string;
  surfaceAlt: string;
  border: string;
  borderStrong: string;
  text: string;
  textMuted: string;
  danger: string;
  dangerSoft: string;
  success: string;
  focus: string;
  scrim: string;
  /** `surfaceAlt` serves where it is absent. */
  canvas?: string | undefined;
  shadow?: string | undefined;
  disabledBackground?: string | undefined;
  disabledText?: string | undefined;
  /** 1 for the normal text size. */
  fontScale?: number | undefined;
}

export const defaultFormTheme: Readonly<FormTheme> = {
  primary: '#147d64',
  onPrimary: '#ffffff',
  primarySoft: '#e3f4ee',
  accent: '#315e73',
  surface: '#ffffff',
  surfaceAlt: '#eef3f0',
  border: '#dce6e1',
  borderStrong: '#9fb4ad',
  text: '#142a24',
  textMuted: '#536b64',
  danger: '#a23a2a',
  dangerSoft: '#fff8f6',
  success: '#147d64',
  focus: '#147d64',
  scrim: 'rgba(15, 23, 42, 0.45)',
};

export const defaultDarkFormTheme: Readonly<FormTheme> = {
  ...defaultFormTheme,
  primarySoft: '#374151',
  surface: '#1f2937',
  border: '#4b5563',
  text: '#f9fafb',
  scrim: 'rgba(0, 0, 0, 0.45)',
};

/** The browser form's colours; a host may replace each through the style variable of its name. */
export const webDefaults = {
  canvas: '#f5f7fa',
  surface: '#ffffff',
  ink: '#1f2937',
  inkSubtle: '#374151',
  muted: '#667085',
  brandDeep: '#004687',
  brand: '#1b4f9c',
  brandSoft: '#eaf1fa',
  border: '#e2e8f0',
  controlBorder: '#b8c2d1',
  guidance: '#475569',
  danger: '#b42318',
  dangerBorder: '#d92d20',
  dangerStrong: '#912018',
  dangerSoft: '#fff1f0',
  imageBackground: '#111827',
  backdrop: 'rgba(31, 41, 55, 0.45)',
} as const;

export const FormThemeContext = createContext<FormTheme | undefined>(undefined);

/** The host's theme; nothing where no host provides one. */
export const useFormTheme = (): FormTheme | undefined => useContext(FormThemeContext);
