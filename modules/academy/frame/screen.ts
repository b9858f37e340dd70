import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import type { Html } from "../../../contracts/html";
import type { WriteEnding } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import type { Actions } from "../../../lib/screen/actions";
import type { AcademyTab, AcademyView, LearnerState } from "./state";
import type { Transport } from "./transport";

/** What every screen of the learner gets. */
export interface Academy extends Transport {
  readonly host: Host;
  readonly state: LearnerState;

  /** Shows a view under the tab that is open; it loads what `held` names: `open("lesson", { lessonId })`. */
  open(view: AcademyView, held?: Partial<LearnerState>): unknown;
  openTab(tab: AcademyTab): unknown;
  /**
   * The usual way to load a view: skeleton, read, paint, or the error with its retry. Whatever was asked for later wins,
   * and an answer that it has overtaken is dropped.
   */
  load<Data>(read: () => Promise<Data>, show: (data: Data) => unknown): Promise<void>;
  /** For what ends late and shows nothing while it travels: true until something else is opened or loaded. */
  capture(): StillCurrent;
  /** As `capture`, and whatever is on its way is dropped: the newest wish counts. */
  begin(): StillCurrent;

  /** The body is patched, so a focused field keeps its caret. `savedAt` puts the notice of a saved copy above it. */
  paint(content: Html, savedAt?: number): void;
  /** After a change of `state.profile` or `state.lp`. */
  refreshHeader(): void;

  /** The cabinet's board is on: status lines instead of confetti, sounds, pops and congratulations. */
  isQuiet(): boolean;
  /** False for a manager who looks at somebody's cabinet. */
  mayWrite(): boolean;
}

export interface AcademyScreen {
  /** Each loads or repaints what `state` names; it is also called when the person comes back to the academy. */
  views?: Partial<Record<AcademyView | Exclude<AcademyTab, "path">, () => unknown>>;
  /** By their `data-` marks, which all begin with "acad-". */
  actions?: Actions;
  /** Asked before the button "back"; false keeps the view. */
  mayGoBack?(): Promise<boolean>;
  /** The person goes to another tab of the academy or the cabinet, or closes the page. */
  leaving?(): void;
  /** The server has accepted a test that waited on the device. */
  testConfirmed?(ending: WriteEnding & { receipt: Reply }): void;
}

export type ScreenFactory = (academy: Academy) => AcademyScreen;
