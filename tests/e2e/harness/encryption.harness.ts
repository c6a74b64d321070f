export { createKeyServer, post, read, readPost, tell, write } from "../../support/keyServer";
