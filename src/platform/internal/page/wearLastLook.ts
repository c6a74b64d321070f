// The build makes this a script of its own (`tools/pageBuild.ts`), which the page runs before it is painted.

import { lastLook, wearLook } from "./look";

wearLook(lastLook());
