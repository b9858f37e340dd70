/*
 * Checks which rooms the list shows for a folder and a search, and in what order. Each row of the
 * table compares the ids joined by spaces, so a wrong order fails as well as a wrong selection.
 * The last test covers the people whom a search adds.
 */
import { expect, test } from "vitest";
import type { ChatRoom } from "../../../contracts/chat";
import { ANNA, message } from "../service/messages.fixture";
import { arrangeRooms, strangers } from "./filter";

function room(id: string, changes: Partial<ChatRoom> = {}): ChatRoom {
  return {
    id,
    title: id,
    kind: "group",
    system: false,
    city: "",
    revision: 1,
    members: [],
    memberCount: 2,
    canWrite: true,
    lastEventId: 1,
    lastMessage: null,
    unreadCount: 0,
    firstUnreadId: 0,
    ...changes,
  };
}

const at = (time: string) => message(1, { createdAt: `2026-07-16T${time}:00Z` });
const rooms = [
  room("staff", { kind: "staff", system: true, lastMessage: at("09:00") }),
  room("mentors", { members: [ANNA], lastMessage: at("10:00") }),
  room("dm", { kind: "dm", title: "Тимур", peer: { id: "e:9", name: "Тимур" }, lastMessage: at("11:00") }),
  room("new"),
  room("old", { lastMessage: at("08:00") }),
  room("other-city", { kind: "team", system: true }),
];
/**
 * "old" is archived and also in the folder f1, so f1 must give "mentors" alone.
 */
const marks = {
  workspace: { folders: [{ id: "f1", name: "Учёба", roomIds: ["mentors", "old"] }], archivedRoomIds: ["old"] },
  isPinned: (id: string) => id === "staff",
};

// In the first row "staff" is pinned, "new" has no message and counts as newest, then 11:00 and
// 10:00 follow; "other-city", an empty system room, counts as 0.
test.each([
  [
    "everything but the archive, pinned first, then what was just begun and the newest",
    "",
    "",
    "staff new dm mentors other-city",
  ],
  ["direct rooms", "dm", "", "dm"],
  ["pinned rooms", "pinned", "", "staff"],
  ["system rooms of any kind", "teams", "", "staff other-city"],
  ["an own folder without what is archived", "f1", "", "mentors"],
  ["the archive", "archive", "", "old"],
  ["nothing for a folder that is gone", "f2", "", ""],
  ["archived rooms to who looks for them", "", "OL", "old"],
  ["rooms by a member's name", "", "ветрова", "mentors"],
])("the list shows %s", (_, folder, query, expected) => {
  const shown = arrangeRooms(rooms, { folder, query }, marks).map(({ id }) => id);
  expect(shown.join(" ")).toBe(expected);
});

test("a search offers the people with whom there is no direct room yet", () => {
  // Тимур is the peer of "dm"; ANNA is only a member of a group, which does not count.
  const people = [ANNA, { id: "e:9", name: "Тимур" }];
  expect(strangers(people, "", rooms)).toEqual([ANNA]);
});
