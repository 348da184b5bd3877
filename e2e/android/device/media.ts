// Microphone, speaker and camera.
import { SharedObject } from './expoCore';
import { host, inAnotherApp, nativeError, nothing, phone } from './phone';
import { cacheFile } from './storage';

const OUTPUT_FORMATS = ['default', '3gp', 'mpeg4', 'amrnb', 'amrwb', 'aac_adts', 'mpeg2ts', 'webm'];
const MP4_START = '\0\0\0\x18ftypmp42';

export const granted = async () => ({ granted: true, canAskAgain: true, status: 'granted', expires: 'never' });
export const askPermission = () => inAnotherApp(granted);

const picture = () => ({
  uri: cacheFile(`ImagePicker/${host.uuid()}.jpg`, host.jpeg()),
  width: 800,
  height: 600,
  mimeType: 'image/jpeg',
  fileName: 'photo.jpg',
});
const pickPicture = () => inAnotherApp(() => ({ canceled: false, assets: [picture()] }));

class AudioRecorder extends SharedObject {
  uri: string | undefined;
  constructor({ outputFormat = 'default' }: { outputFormat?: string }) {
    super();
    if (!OUTPUT_FORMATS.includes(outputFormat))
      throw nativeError('ERR_ARGUMENT_CAST', `'${outputFormat}' is not present in AndroidOutputFormat enum`);
  }
  async prepareToRecordAsync() {
    this.uri = cacheFile(`Audio/${host.uuid()}.m4a`, MP4_START.padEnd(2000));
  }
  record() {}
  pause() {}
  async stop() {
    return { url: this.uri };
  }
}

interface AudioSource {
  uri: string;
  headers?: Record<string, string>;
}

async function isReadable({ uri, headers = {} }: AudioSource): Promise<boolean> {
  if (uri.startsWith('file://')) return host.files.stat(uri) !== undefined;
  const { status } = await host.fetch(
    uri,
    { method: 'GET', headers: Object.entries(headers), redirect: 'follow' },
    null,
  );
  return status === 200;
}

class AudioPlayer extends SharedObject {
  private readonly readable: Promise<boolean>;
  constructor(source: AudioSource) {
    super();
    this.readable = isReadable(source);
  }
  async play() {
    if (!(await this.readable)) return this.emit('playbackStatusUpdate', { playing: false, error: 'Source error' });
    phone.playing.add(this);
    this.emit('playbackStatusUpdate', { playing: true, currentTime: 0, duration: 3, error: null });
  }
  pause() {
    phone.playing.delete(this);
  }
  /** Only takes the player off the module's list: the sound goes on. */
  remove() {}
  async seekTo() {}
}

function manipulate() {
  const image = { saveAsync: async () => picture(), release: nothing };
  const context = { resize: () => context, renderAsync: async () => image, release: nothing };
  return context;
}

export const mediaModules = {
  ExpoAudio: {
    getRecordingPermissionsAsync: granted,
    requestRecordingPermissionsAsync: askPermission,
    setAudioModeAsync: async () => {},
    AudioRecorder,
    AudioPlayer,
    AudioPlaylist: SharedObject,
  },
  // A phone without Google's services, and so without the document scanner.
  ExpoCamera: {
    getCameraPermissionsAsync: granted,
    requestCameraPermissionsAsync: askPermission,
    isDocumentScannerAvailable: false,
  },
  ExponentImagePicker: {
    getMediaLibraryPermissionsAsync: granted,
    requestMediaLibraryPermissionsAsync: askPermission,
    launchCameraAsync: pickPicture,
    launchImageLibraryAsync: pickPicture,
  },
  ExpoImageManipulator: { manipulate },
};
