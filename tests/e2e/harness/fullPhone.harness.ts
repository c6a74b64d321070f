import { launchApp } from "../../../src/shell/entry";

export { fillHistory } from "../../../bench/app/fillHistory";

launchApp();
