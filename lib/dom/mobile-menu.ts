/** The sidebar as a drawer over the page, on phones and tablets. */

export function isMobileMenuOpen(): boolean {
  return document.body.classList.contains("nav-open");
}

export function setMobileMenu(open: boolean): void {
  document.getElementById("navScrim")?.toggleAttribute("hidden", !open);
  document.querySelector(".sidebar")?.classList.toggle("mobile-open", open);
  document.body.classList.toggle("nav-open", open);
  document.querySelector(".mobile-menu")?.setAttribute("aria-expanded", String(open));
}
