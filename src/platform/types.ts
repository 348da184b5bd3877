// What the facilities of the phone speak, the same in every build.
import type { StoreHandle } from '../model/storeHandle';

export interface NetworkState {
  isConnected?: boolean | undefined;
  isInternetReachable?: boolean | undefined;
}

export type Lifecycle = 'active' | 'inactive' | 'background';

export type PlatformName = 'android' | 'ios' | 'web';

export interface DeviceModel {
  name?: string | undefined;
  brand?: string | undefined;
  model?: string | undefined;
  /** The operating system's release text, for instance "14". */
  release?: string | undefined;
}

export interface AlertButton {
  text: string;
  style?: 'default' | 'cancel' | 'destructive' | undefined;
  onPress?: (() => void) | undefined;
}

export interface SecureItemOptions {
  /** Reading the item asks for the user's fingerprint or face, with this prompt. */
  biometricPrompt?: string | undefined;
  /**
   * Items of a group have a device key of their own, so that an item whose key became void takes no others with it. Such
   * an item is found only together with its group.
   */
  group?: string | undefined;
}

/** What is set up on the device: nothing, a screen lock only, or weak or strong biometrics as well. */
export type DeviceLockLevel = 'none' | 'screenLock' | 'weak' | 'strong';

/** What the phone answers when the app asks for one of its facilities. */
export interface Permission {
  granted: boolean;
  /** False once the user has refused for good: only the system's settings can change it. */
  canAskAgain: boolean;
}

export interface PickedImage {
  uri: string;
  name?: string | undefined;
  mimeType?: string | undefined;
  width?: number | undefined;
  height?: number | undefined;
}

/** A JPEG of the first page, and how many pages were scanned. */
export interface ScannedPage {
  bytes: Uint8Array;
  pages: number;
}

export interface PickedDocument {
  uri: string;
  name: string;
  mimeType?: string | undefined;
  size?: number | undefined;
}

/** What to fetch from a server. */
export interface Download {
  uri: string;
  headers: Record<string, string>;
}

export interface PrintedFile {
  uri: string;
  extension: string;
  mimeType: string;
}

export interface AudioRecorder {
  /** Gets ready and starts, or fails. */
  start(): Promise<void>;
  pause(): void;
  resume(): void;
  /** Ends the recording and gives its file in the app's cache; null when there is none. */
  stop(): Promise<string | null>;
  release(): void;
}

export interface PlayerStatus {
  playing: boolean;
  /** Seconds; the duration is 0 until the file is loaded. */
  position: number;
  duration: number;
  finished: boolean;
  failed: boolean;
}

export interface AudioPlayer {
  play(): void;
  pause(): void;
  seekTo(seconds: number): void;
  onStatus(listener: (status: PlayerStatus) => void): () => void;
  release(): void;
}

export interface RecorderSettings {
  sampleRate: number;
  channels: number;
  bitRate: number;
}

type PositionAccuracy = 'high' | 'balanced';

export interface Position {
  coords: { latitude: number; longitude: number; accuracy?: number | null | undefined };
}

export interface PositionRequest {
  accuracy: PositionAccuracy;
  /** Whether the service may ask the user to turn on location settings; its own default when absent. */
  settingsDialog?: boolean | undefined;
}

export interface Locator {
  requestPermission(): Promise<'granted' | 'denied'>;
  currentPosition(request: PositionRequest): Promise<Position>;
  lastKnownPosition(limits: { maxAgeMs: number; requiredAccuracy: number }): Promise<Position | null>;
  permission?(): Promise<'granted' | 'denied'>;
  watch?(
    request: PositionRequest & { intervalMs: number; distance: number },
    onPosition: (position: Position) => void,
    onError: () => void,
  ): Promise<{ remove(): void }>;
}

export type DatabaseConnection = StoreHandle;

/** Runs the work with the path under which SQLite's ATTACH finds a file of the app's own, to read or to create it. */
export type WithDatabaseFile = <T>(
  uri: string,
  use: 'read' | 'create',
  work: (path: string) => Promise<T>,
) => Promise<T>;
