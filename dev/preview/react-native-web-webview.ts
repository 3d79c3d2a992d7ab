export { default, WebView } from './react-native-webview'
