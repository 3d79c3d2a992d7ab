export { default } from './react-native-webview'
