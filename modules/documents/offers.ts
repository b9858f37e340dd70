// Which actions the parts bring and the person may use, and their controls.
import { bindActions } from "../../lib/screen/actions";
import type { DriveRights } from "./access";
import type { DocumentAction, Drive, DriveAction, FolderAction, Part } from "./context";
import type { DriveFolder } from "./record";

type Right = keyof DriveRights | "read";

const DOCUMENT_RIGHTS: Readonly<Record<DocumentAction, Right>> = {
  keep: "read",
  note: "read",
  rename: "write",
  move: "write",
  expiry: "write",
  share: "share",
  remove: "remove",
};
const FOLDER_RIGHTS: Readonly<Record<FolderAction, Right>> = { keep: "read", rename: "folders", remove: "folders" };
const DRIVE_RIGHTS: Readonly<Record<DriveAction, Right>> = {
  upload: "write",
  newFolder: "write",
  newNote: "write",
  pickAll: "read",
  downloadPicked: "read",
  movePicked: "write",
  removePicked: "remove",
};

export interface Offers {
  document(action: DocumentAction): boolean;
  folder(action: FolderAction, folder: DriveFolder): boolean;
  drive(action: DriveAction): boolean;
}

function isNamed<Name extends string>(table: Readonly<Record<Name, Right>>, name: string): name is Name {
  return name in table;
}

export function createOffers(drive: Drive, parts: readonly Part[]) {
  const onDocument: NonNullable<Part["onDocument"]> = Object.assign({}, ...parts.map((part) => part.onDocument));
  const onFolder: NonNullable<Part["onFolder"]> = Object.assign({}, ...parts.map((part) => part.onFolder));
  const onDrive: NonNullable<Part["onDrive"]> = Object.assign({}, ...parts.map((part) => part.onDrive));
  const may = (right: Right) => right === "read" || drive.rights()[right];

  const offers: Offers = {
    document: (action) => action in onDocument && may(DOCUMENT_RIGHTS[action]),
    folder(action, { isOwn }) {
      const right = FOLDER_RIGHTS[action];
      return action in onFolder && may(isOwn && right === "folders" ? "write" : right);
    },
    drive: (action) => action in onDrive && may(DRIVE_RIGHTS[action]),
  };

  function actOnDocument(action: string, control: HTMLElement): unknown {
    const id = control.closest<HTMLElement>("[data-id]")?.dataset.id;
    const document = drive.listing()?.documents.find((shown) => shown.id === id);
    return document && isNamed(DOCUMENT_RIGHTS, action) && onDocument[action]?.(document, control);
  }

  function actOnFolder(action: string, control: HTMLElement): unknown {
    const id = control.closest<HTMLElement>("[data-folder-id]")?.dataset.folderId;
    const folder = drive.listing()?.folders.find((shown) => shown.id === id);
    return folder && isNamed(FOLDER_RIGHTS, action) && onFolder[action]?.(folder, control);
  }

  bindActions(drive.host, drive.page, {
    click: {
      "docs-do": actOnDocument,
      "docs-folder-do": actOnFolder,
      "docs-drive": (action, control) => isNamed(DRIVE_RIGHTS, action) && onDrive[action]?.(control),
    },
  });
  return offers;
}
