// A person's photo lies over their initials, and shows once it has come. Many have none, and till it is known the browser
// would draw its broken picture there.
function markPhoto({ type, target }: Event): void {
  if (target instanceof Element && target.matches(".avatar > img"))
    target.classList.toggle("has-come", type === "load");
}
for (const outcome of ["error", "load"]) document.addEventListener(outcome, markPhoto, { capture: true });
