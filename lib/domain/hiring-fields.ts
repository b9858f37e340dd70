// How the server stores a candidate's fields. A queued write counts as proven only when they come back exactly so.
import type { HiringEntity } from "../../contracts/hiring";
import { asRecord } from "../parse";

const LENGTHS: Readonly<Record<string, number>> = { name: 120, phone: 40, telegram: 80, campaignDetail: 300 };
const COMMENT_LENGTHS = { lead: 300, interview: 500 };

export const AGES = { least: 14, most: 80 };

/** A new card has the first. */
export const LEAD_CODES = ["new", "callback", "no_answer", "refused", "scheduled"] as const;
export const INTERVIEW_CODES = ["planned", "confirmed", "completed", "no_show", "cancelled"] as const;

/** The statuses in which a lead waits for somebody, and so can get stuck. */
export const HIRING_RULE_STAGES = ["new", "callback", "no_answer"] as const;

export function storedText(entity: HiringEntity, field: string, typed: string): string {
  const text = typed.trim();
  if (field === "sourceCode") return text.toLowerCase().replaceAll("_", "-");
  const needsAt = entity === "interview" && field === "telegram" && text !== "" && !text.startsWith("@");
  const length = field === "comment" ? COMMENT_LENGTHS[entity] : LENGTHS[field];
  return [...(needsAt ? `@${text}` : text)].slice(0, length).join("");
}

interface SourceNotes {
  sourceCampaign: string;
  sourceDetail: string;
}

const NOTES_JOINT = " · ";

/** A queued write has one text for campaign and detail, so where there are both it carries both. */
export function joinedNotes({ sourceCampaign, sourceDetail }: SourceNotes): string {
  return [sourceCampaign.trim(), sourceDetail.trim()].filter(Boolean).join(NOTES_JOINT);
}

/** A single note is the detail, unless the card knows it as its campaign or has nothing but a campaign. */
export function partedNotes(text: string, before: SourceNotes): SourceNotes {
  if (text === joinedNotes(before)) return { sourceCampaign: before.sourceCampaign, sourceDetail: before.sourceDetail };
  const [first = "", ...rest] = text.split(NOTES_JOINT);
  const parted = { sourceCampaign: first, sourceDetail: rest.join(NOTES_JOINT) };
  if (rest.length && joinedNotes(parted) === text) return parted;
  const isCampaign = before.sourceCampaign && (text === before.sourceCampaign || !before.sourceDetail);
  return isCampaign ? { sourceCampaign: text, sourceDetail: "" } : { sourceCampaign: "", sourceDetail: text };
}

export function storedCallback(typed: string | null | undefined): string | null {
  return typed ? typed.replace("T", " ") : null;
}

/** The link as typed, or nothing unless it is a plain web address without a sign-in in it. */
export function safeLeadChatUrl(value: string): string {
  const text = value.trim();
  const hasControls = [...text].some((letter) => letter <= " " || letter === "\u007f");
  if (text.length > 2048 || hasControls || !/^https?:\/\//i.test(text) || !URL.canParse(text)) return "";
  const { hostname, username, password } = new URL(text);
  return hostname && !username && !password ? text : "";
}

const TYPED = ["name", "phone", "telegram", "chatUrl", "comment", "age"];

/** Whether a queued write only marks its card: a command carries the whole card, also what nobody has touched. */
export function isHiringMark({ action, expectedCurrent, ...body }: Record<string, unknown>): boolean {
  const card = asRecord(expectedCurrent);
  const isMoved = body.scheduledDate !== undefined && `${body.scheduledDate} ${body.time}` !== card.scheduledAt;
  const isTyped = TYPED.some((name) => body[name] !== undefined && body[name] !== card[name]);
  return action !== "convert" && body.sourceCode === undefined && !isMoved && !isTyped;
}
