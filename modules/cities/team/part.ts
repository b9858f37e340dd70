// The team as one value of its form: a colleague's stands under one's own as a whole.
import { typed } from "../../../lib/dom/html";
import type { Part } from "../../../lib/screen/shared-fields";
import type { TeamEditor } from "./editor";
import type { TeamMember } from "./member";

const membersIn = (text: string) => JSON.parse(text) as TeamMember[];

export function teamPart(place: HTMLElement, editor: TeamEditor): Part {
  return {
    place: place.parentElement ?? place,
    text: () => JSON.stringify(editor.members()),
    put: (text) => editor.set(membersIn(text)),
    say: (text) =>
      typed(
        membersIn(text)
          .filter(({ isPermanent }) => !isPermanent)
          .map(({ fullName }) => fullName)
          .join(", "),
      ),
  };
}
