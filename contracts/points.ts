/** One physical place where photographers work. */
export interface ShootingPoint {
  id: string;
  name: string;
  /** Other spellings and former names: search finds them, lists do not repeat them. */
  aliases: string[];
  archived: boolean;
  /** The card that stayed, once this one has been merged away. */
  mergedInto: string;
}

export interface PointDirectoryReply {
  ok: true;
  city: string;
  revision: number;
  /** False while the city has no directory: its old names then serve as free text. */
  initialized: boolean;
  capabilities: { manage: boolean };
  items: ShootingPoint[];
  /** The main names of the active cards. */
  points: string[];
}

export interface PointCommandReply extends PointDirectoryReply {
  commandKey: string;
  idempotentReplay: boolean;
}

export type PointChange =
  | { action: "initialize" | "import" }
  | { action: "create"; name: string }
  | { action: "rename"; id: string; name: string }
  | { action: "alias"; id: string; alias: string }
  | { action: "merge"; sourceId: string; targetId: string }
  | { action: "archive" | "restore"; id: string };

export type PointDirectoryCommand = PointChange & {
  city: string;
  expectedRevision: number;
  commandKey: string;
  reason: string;
};
