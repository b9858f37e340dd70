import { worldRecords } from "../ground/records";
import type { ChatRecords } from "./records";
import { seedChat } from "./seed/rooms";

/** The network's one chat. */
export const chatOf = worldRecords("chat.chat", (world): ChatRecords => seedChat(world));
