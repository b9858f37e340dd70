import type { Host } from "../../../../contracts/host";

/** The strip on a gallery's card. */
export interface Progress {
  done: number;
  total: number;
  text: string;
  /** There while photos wait for another try. */
  retry?(): Promise<void>;
}

/** What an upload tells the person with. Nothing takes the strip away. */
export interface UploadView extends Pick<Host, "toast"> {
  show(progress: Progress | undefined): void;
}
