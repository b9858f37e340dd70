import type { Host } from "../../contracts/host";
import type { OfflineCommandOptions } from "../../contracts/offline-operations";
import type { Visit } from "../../contracts/screen";
import type { HtmlValue } from "../../lib/dom/html";
import type { DriveRights } from "./access";
import type { Listing } from "./listing";
import type { Picked } from "./picked";
import type { DriveDocument, DriveFolder } from "./record";
import type { UploadTarget } from "./target";
import type { View } from "./view";

/** What every part of the screen is given. Each member answers for the moment of the call. */
export interface Drive {
  readonly host: Host;
  /** Bind further controls here, with `bindActions`. */
  readonly page: HTMLElement;
  /** For every read of the drive (`exchange(drive.transport, …)`); writes go through the host's. */
  readonly transport: Host["transport"];
  readonly view: Readonly<View>;
  readonly picked: Picked;
  rights(): DriveRights;
  /** The stay on the route, to end reads with. */
  visit(): Visit | undefined;
  /** What is shown; nothing until it is read. */
  listing(): Listing | undefined;
  /** Where the next uploads go. */
  target(): UploadTarget;
  /** An offline command's options about a shown or selected file, a folder, or the creation of one in the open place. */
  commandOn(operation: string, record: OfflineRecord): OfflineCommandOptions;
  creationOf(operation: "document.folder.create" | "document.note.create", entityKey: string): OfflineCommandOptions;
  /** After a direct write. A queued one reloads the listing by itself when its receipt comes. */
  reload(): Promise<boolean>;
  /** Cheap when nothing has changed. */
  repaint(): void;
  /** Empty for the root. Leaves a search. */
  goTo(folder: string): Promise<boolean>;
  /** The live refresh waits until the work has ended: an archive, saving a file or a folder, selecting all. */
  during<Result>(work: Promise<Result>): Promise<Result>;
}

export interface OfflineRecord {
  id: string;
  city: string;
  _offlineCurrent: unknown;
}

type Act<Subject> = (subject: Subject, control: HTMLElement) => unknown;

/** What can be done with a file, in the order of its menu. */
export type DocumentAction = "keep" | "note" | "rename" | "move" | "expiry" | "share" | "remove";
export type FolderAction = "keep" | "rename" | "remove";
export type DriveAction =
  "upload" | "newFolder" | "newNote" | "pickAll" | "downloadPicked" | "movePicked" | "removePicked";

/**
 * What the screen holds beside its listing. The listing paints every control; one whose action no part brings, or that
 * the person has no right to, is left out.
 */
export interface Part {
  onDocument?: Partial<Record<DocumentAction, Act<DriveDocument>>>;
  onFolder?: Partial<Record<FolderAction, Act<DriveFolder>>>;
  onDrive?: Partial<Record<DriveAction, (control: HTMLElement) => unknown>>;
  /** Chips on a file's or folder's card: a write that waits, a copy on the device. Call `repaint` when they change. */
  chipsOf?(id: string): HtmlValue;
  /** A visit begins, or goes on in another city. */
  open?(visit: Visit): unknown;
  /** Its own elements, at each paint of the screen. */
  paint?(): void;
  /** False keeps the person on the screen: something typed is not saved. */
  mayLeave?(): Promise<boolean>;
}
