/** A sheet that a module imports arrives together with it. */
declare module "*.css";
