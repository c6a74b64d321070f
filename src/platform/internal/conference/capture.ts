import { createSerialQueue } from "../../serialQueue";
import type { MediaKind } from "./state";
import { KitTrack } from "./tracks";

/** After any other failure, such as a camera that another program holds, a second try may work. */
const LASTING_FAILURES = ["NotAllowedError", "NotFoundError", "SecurityError"];

/**
 * The own microphone or camera. Opening a device takes a while and the wish may change meanwhile,
 * so each step runs alone and looks at the wish as it is then.
 */
export class Capture {
  track: KitTrack | undefined;
  isAvailable = true;
  /** Turns false by itself when the device cannot be opened. */
  isWanted = false;
  private readonly inTurn = createSerialQueue();
  private readonly callOver = new AbortController();

  constructor(
    private readonly kind: MediaKind,
    private readonly constraints: MediaTrackConstraints,
    private readonly onChange: () => void,
  ) {}

  get isOpening(): boolean {
    return this.isWanted && !this.track;
  }

  want(isWanted: boolean): void {
    this.isWanted = isWanted;
    if (isWanted) this.step(() => (this.track ? undefined : this.open()));
    else this.release();
  }

  stop(): void {
    this.want(false);
    this.callOver.abort();
  }

  /** A phone knows which way its cameras face. A desktop only has a next one. */
  flip(): void {
    const { track } = this;
    if (!track) return;
    const facingMode = track.facingMode === "user" ? "environment" : "user";
    track.facingMode = facingMode;
    this.step(async () => {
      if (track !== this.track) return;
      const current = track.media.getSettings();
      const choice = current.facingMode ? { facingMode } : await cameraAfter(current.deviceId);
      // Most phones cannot run both cameras at once.
      track.media.stop();
      await this.open(choice);
    });
  }

  /** A device that was plugged in deserves another try. */
  reconsider(devices: readonly MediaDeviceInfo[]): void {
    this.isAvailable = this.track !== undefined || devices.some(({ kind }) => kind === `${this.kind}input`);
  }

  private step(work: () => Promise<void> | undefined): void {
    this.inTurn(async () => {
      try {
        await work();
      } catch (error) {
        console.warn(`[conference] no ${this.kind} from the device:`, error);
        this.isAvailable = error instanceof Error && !LASTING_FAILURES.includes(error.name);
        this.want(false);
        if (error instanceof Error && error.name === "NotAllowedError") await this.followPermission();
      }
      this.onChange();
    }).catch((error) => console.warn("[conference] capture failed:", error));
  }

  /** Who only closes the browser's question can be asked again, and who refuses may allow it later in the settings. */
  private async followPermission(): Promise<void> {
    try {
      const name = this.kind === "audio" ? "microphone" : "camera";
      const permission = await navigator.permissions.query({ name });
      const follow = () => {
        this.isAvailable = permission.state !== "denied";
        this.onChange();
      };
      permission.addEventListener("change", follow, { signal: this.callOver.signal });
      follow();
    } catch (error) {
      console.warn(`[conference] the browser does not tell whether it can ask for ${this.kind}:`, error);
    }
  }

  private async open(choice: MediaTrackConstraints = {}): Promise<void> {
    if (!this.isWanted) return;
    const stream = await navigator.mediaDevices.getUserMedia({
      [this.kind]: { ...this.constraints, ...choice },
    });
    const [media] = stream.getTracks();
    if (!media || !this.isWanted) return media?.stop();
    // The device was unplugged; another one may take over.
    media.onended = () => this.step(() => (this.track?.media === media ? this.open() : undefined));
    this.isAvailable = true;
    if (this.track) this.track.replace(media);
    else this.track = new KitTrack(media);
  }

  private release(): void {
    this.track?.stop();
    this.track = undefined;
  }
}

async function cameraAfter(deviceId: string | undefined): Promise<MediaTrackConstraints> {
  const cameras = (await navigator.mediaDevices.enumerateDevices()).filter(
    ({ kind }) => kind === "videoinput",
  );
  const next = cameras[(cameras.findIndex((camera) => camera.deviceId === deviceId) + 1) % cameras.length];
  return next ? { deviceId: { exact: next.deviceId } } : {};
}
