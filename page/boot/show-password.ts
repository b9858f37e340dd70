import { togglePassword } from "../../lib/password-field";

document.addEventListener("click", togglePassword);
