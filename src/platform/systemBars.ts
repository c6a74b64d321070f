import { isInOutline } from "./internal/desk/outline";
import { defineNativeModule } from "./internal/nativeModules";
import { isNode } from "./internal/runtime";

interface SystemBarsModule {
  setNavigationBarColor?(color: string, lightIcons: boolean): Promise<void>;
  styleModalWindows?(dark: boolean): void;
  setModalImmersive?(on: boolean): void;
}

// A modal is part of the page and has no bars of its own to style.
const browserBars: SystemBarsModule = {
  async setNavigationBarColor(color) {
    const tag = document.querySelector('meta[name="theme-color"]') ?? document.createElement("meta");
    tag.setAttribute("name", "theme-color");
    tag.setAttribute("content", color);
    document.head.append(tag);
  },

  setModalImmersive(on) {
    // On the desk the outline is the whole screen already.
    if (isInOutline || on === (document.fullscreenElement !== null)) return;
    const change = on ? document.documentElement.requestFullscreen?.() : document.exitFullscreen?.();
    change?.catch(() => {
      // Granted only right after a press; the viewer works as well with the bars in sight.
    });
  },
};

export const SystemBars = defineNativeModule("SystemBars", isNode ? null : browserBars);
