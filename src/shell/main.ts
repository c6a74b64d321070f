import { preparePlatform } from "../platform/start";

void preparePlatform();
