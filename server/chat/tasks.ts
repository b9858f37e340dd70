// The tasks that were made from messages. Such a task's description ends with the message's link.
import type { ChatTaskBadge, ChatTasksReply } from "../../contracts/chat";
import { formatShortDate } from "../../lib/domain/dates";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { decimalOf } from "../ground/fields";
import { read } from "../ground/route";
import { personOf } from "../tasks/holders";
import { isAssignee, isManagerOf } from "../tasks/powers";
import { type Task, tasksOf } from "../tasks/records";
import { isOverdue, taskRow } from "../tasks/views";
import { echo, type InRoom, inRoom } from "./fields";
import { hasChat, refuse } from "./people";

const MOST_MESSAGES = 50;
/**
 * Anchored at the end, so a link in the middle of a description is no source. It captures the
 * room's id, still encoded, and the message's number.
 */
const SOURCE = /[?&]chatRoom=([^&\s]+)&chatMessage=(\d+)#chats\s*$/;

/** The message that a task names as its source, if that is in the room. */
function sourceIn(room: string, { descr }: Task): number {
  const [, id = "", messageId = ""] = SOURCE.exec(descr) ?? [];
  // URLSearchParams decodes the id, `team%3Ax` to `team:x`, and does not throw on a broken escape
  // as decodeURIComponent would. Without a link, or with one to another room, the answer is 0.
  return new URLSearchParams(`id=${id}`).get("id") === room ? Number(messageId) : 0;
}

function badge(call: Call, task: Task): ChatTaskBadge {
  const { id, status, title, employeeId, due_date, due_time } = task;
  return {
    id,
    status,
    title,
    assignee: personOf(call.world, employeeId),
    dueDate: due_date ? formatShortDate(due_date) : "",
    dueTime: due_time,
    overdue: isOverdue(task),
  };
}

function tasksIn(call: Call, found: InRoom): ChatTasksReply & { ok: true } {
  const { world, account, input } = call;
  const { room } = found;
  // Ids past the fiftieth are dropped without an error.
  const asked = asText(input.messageIds).split(",").slice(0, MOST_MESSAGES).map(decimalOf);
  // Applied before the matching, so a task that the caller neither holds nor manages appears
  // nowhere in the reply, not even when `taskId` names it.
  const visible = tasksOf(world).filter((task) => isAssignee(account, task) || isManagerOf(account, task));
  const items = room.messages
    .filter(({ id, deletedAt }) => asked.includes(id) && !deletedAt)
    .map(({ id, taskIds }) => ({
      messageId: id,
      tasks: visible.filter((task) => taskIds.includes(task.id) || sourceIn(room.id, task) === id),
    }))
    .filter(({ tasks }) => tasks.length);
  const badges = items.map(({ messageId, tasks }) => ({ messageId, tasks: tasks.map((task) => badge(call, task)) }));
  if (!input.taskId) return { ...echo(found), items: badges };

  // Searched only among the tasks of the messages asked for: a task that exists but belongs to
  // another message is refused as not found.
  const selected = items.flatMap(({ tasks }) => tasks).find(({ id }) => id === decimalOf(input.taskId));
  if (!selected) throw refuse(404, "not_found", "Задача не найдена");
  return { ...echo(found), items: badges, selectedTask: { ...taskRow(call, selected, true) } };
}

export const taskRoutes = [
  read("GET /api/team-chat/rooms/:room/tasks", { who: hasChat, find: inRoom, reply: tasksIn }),
];
