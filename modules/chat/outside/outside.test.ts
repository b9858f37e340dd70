import { expect, test } from "vitest";
import { chatMessageLink } from "../../../lib/domain/chat-link";
import { linkOf } from "./launch";
import { taskDescription } from "./workflow";

test("a task's description keeps its source whole, whatever the message's length", () => {
  const link = chatMessageLink("r:1", 7);
  const description = taskDescription("я".repeat(3000), link);
  expect(description).toHaveLength(2000);
  expect(description.endsWith(`\n\nИсточник: ${link}`)).toBe(true);
});

test.each([
  ["chatRoom=r%3A1&chatMessage=7", { roomId: "r:1", messageId: 7 }],
  ["chatRoom=r&chatMessage=7&chatPushActor=e%3A5", { roomId: "r", messageId: 7, expectedActorId: "e:5" }],
  ["chatRoom=r%201&chatMessage=7", "Не удалось определить исходное сообщение"],
  ["chatRoom=r&chatMessage=07", "Не удалось определить исходное сообщение"],
  ["chatRoom=r&chatMessage=7&chatPushActor=e%3A5&chatPushActor=e%3A6", "Некорректное уведомление чата"],
  ["chatRoom=r&chatMessage=7&chatPushActor=a%3A5", "Некорректное уведомление чата"],
])("the address %s", (search, expected) => {
  const read = () => linkOf(new URLSearchParams(search));
  if (typeof expected === "string") expect(read).toThrow(expected);
  else expect(read()).toEqual(expected);
});
