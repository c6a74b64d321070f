export type { StoreApi, UseBoundStore } from "zustand";
export { create, useStore } from "zustand";
export { shallow, useShallow } from "zustand/shallow";
