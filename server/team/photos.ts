import { fileResponse } from "../ground/files";
import type { Employee } from "../ground/world";

/** The client asks for everybody's photo. "No content" keeps the initials without an error in its console. */
export function photoResponse({ photo }: Employee): Response {
  return photo ? fileResponse({ name: "", ...photo }) : new Response(null, { status: 204 });
}
