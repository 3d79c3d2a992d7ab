/** @jest-environment node */
import { RuleTester } from 'eslint'

import rule from './liveText'

const tester = new RuleTester({
  languageOptions: { parserOptions: { ecmaFeatures: { jsx: true } } },
})
const IMPORTS = `
  import { labelOf } from '@/lib/core/categories/categoryStore'
  import { i18n } from '@/lib/core/texts/i18n'
  import { useLiveText } from '@/lib/core/texts/liveText'
  import { tradeOptionLabel } from '@/lib/core/texts/options'
  import { isUuid } from '@/lib/core/screens/publicPaths'
`
const draws = (body: string) => `${IMPORTS} function Chips({ codes }) { ${body} }`

tester.run('live-text', rule, {
  valid: [
    draws('const nameOf = useLiveText(labelOf); return codes.map((code) => nameOf(code))'),
    draws('return <Chip onPress={() => alert(labelOf(codes[0]))} />'),
    draws('useEffect(() => log(i18n.t("a:b")), []); return codes.filter(isUuid).length'),
    `${IMPORTS} export const textOf = (code) => labelOf(code)`,
  ],
  invalid: [
    draws('return codes.map((code) => labelOf(code))'),
    // This function reads the language through another one.
    draws('return <Text>{tradeOptionLabel("boxState", codes[0])}</Text>'),
    draws('return i18n.t("a:b")'),
    `${IMPORTS} const useName = (code) => labelOf(code)`,
  ].map((code) => ({ code, errors: 1 })),
})
