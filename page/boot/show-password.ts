/*
 * One listener on the document serves clicks anywhere on the page.
 */
import { togglePassword } from "../../lib/dom/password-field";

document.addEventListener("click", togglePassword);
