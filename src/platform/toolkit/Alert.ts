import { shared } from "./shared";

// react-native-web's Alert.alert does nothing. This one asks whichever host is mounted.
export type AlertButton = {
  text?: string;
  style?: "default" | "cancel" | "destructive";
  onPress?: () => void;
};
export type AlertRequest = { title: string; message?: string; buttons: AlertButton[]; cancelable: boolean };
type Listener = (r: AlertRequest) => void;

const store = shared<{ host?: Listener; waiting: AlertRequest[] }>("alert", () => ({ waiting: [] }));

export const Alert = {
  alert(title: string, message?: string, buttons?: AlertButton[], options?: { cancelable?: boolean }) {
    const r = {
      title,
      message,
      buttons: buttons?.length ? buttons : [{ text: "OK" }],
      cancelable: options?.cancelable ?? false,
    };
    if (store.host) store.host(r);
    else store.waiting.push(r);
  },
};
export function onAlert(host: Listener) {
  store.host = host;
  store.waiting.splice(0).forEach(host);
  return () => {
    if (store.host === host) store.host = undefined;
  };
}
