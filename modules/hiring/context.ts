import type { InterviewRecord, LeadRecord } from "../../contracts/hiring";
import type { HiringChange } from "../../contracts/hiring-change";
import type { Host } from "../../contracts/host";
import type { LiveReloadContext } from "../../contracts/live";
import type { RevealTarget, Visit } from "../../contracts/screen";
import type { Presentation } from "../../lib/screen/look/presentation";
import type { Read } from "../../lib/screen/read";
import type { InterviewList, LeadList } from "./reads/lists";
import type { Catalog } from "./sources/catalog";
import type { SourceFilter } from "./sources/filter";
import type { HiringWrites } from "./writes";

/** What every part of hiring is given. Each member answers for the moment of the call. */
export interface Hiring {
  readonly host: Host;
  /** The open one of hiring's routes. Empty while a dialog serves another screen. */
  route(): string;
  /** Board or classic list, for both lists and for this visit. The frame binds the switch; `html()` draws it. */
  readonly presentation: Presentation;

  /** Of the current city only. The frame reads both, and shows their skeleton, error and saved note. */
  readonly leads: Read<LeadList>;
  readonly interviews: Read<InterviewList>;
  readonly catalog: Catalog;
  readonly leadSources: SourceFilter;
  readonly interviewSources: SourceFilter;
  readonly writes: HiringWrites;

  /** As the server has them now, for a save that a colleague has overtaken. Nothing when that cannot be read. */
  presentLead(lead: LeadRecord): Promise<LeadRecord | "gone" | undefined>;
  presentInterview(interview: InterviewRecord): Promise<InterviewRecord | "gone" | undefined>;

  /** Paints the parts of the open route. Cheap when nothing has changed. */
  repaint(): void;
  /** Reads both lists and the parts again, on any screen, without a loading look over what is shown. */
  reload(): Promise<boolean>;
  /** For a write that did not go through `writes`: tells other tabs and screens, and reloads. */
  changed(change: HiringChange): Promise<boolean>;
}

/** What the frame asks of its parts. All but `reset` concern a part only while one of its routes is open. */
export interface Part {
  readonly routes: readonly string[];
  /** Its route is opened, also by the switch between the lists and after a change of city: it starts its own reads. */
  open?(visit: Visit): unknown;
  /** Another city was chosen: filters, pages and unfolded rows start anew. */
  reset?(): void;
  /** A list, the catalogue, a source filter or the presentation may have changed. */
  paint?(): void;
  /** The lists are read again, for the live refresh or after a write. False says that its own read failed. */
  refresh?(context?: Partial<LiveReloadContext>): unknown;
  /** Answers whether it shows the target. */
  reveal?(target: RevealTarget): boolean;
  isEditing?(): boolean;
  close?(): void;
}
