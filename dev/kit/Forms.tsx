import { useState } from 'react'
import { View } from 'react-native'

import { Button } from '@/components/core/Button'
import { Card } from '@/components/core/Card'
import { ChoiceChips, MultiChoiceChips } from '@/components/core/ChoiceChips'
import { Field } from '@/components/core/Field'
import { FormFields } from '@/components/core/FormFields'
import { PhotoRow } from '@/components/core/PhotoRow'
import { PriceField } from '@/components/core/PriceField'
import { SubmitButton } from '@/components/core/SubmitButton'
import { SwitchRow } from '@/components/core/SwitchRow'
import { TextDialog } from '@/components/core/TextDialog'
import type { PickedImage } from '@/lib/core/images/albumPicker'
import { usePhotoPicks } from '@/lib/core/images/photoPicks'
import { ntd, parsePositiveInteger } from '@/lib/core/texts/money'
import {
  countyLabel,
  PAYMENT_METHODS,
  paymentMethodLabel,
  scaleLabel,
  SCALES,
  TW_COUNTIES,
} from '@/lib/core/texts/options'
import { toast } from '@/lib/core/toast'

import { Row, Section } from './Section'

const MAX_PHOTOS = 6
const nothing = () => {}

/** A sample form with most widgets for forms. It submits nothing. */
export function Forms() {
  const [photos, setPhotos] = useState<PickedImage[]>([])
  const [scale, setScale] = useState<string | null>('1/12')
  const [county, setCounty] = useState<string | null>(null)
  const [methods, setMethods] = useState<string[]>(['meetup'])
  const [price, setPrice] = useState('')
  const [negotiable, setNegotiable] = useState(true)
  const [isBusy, setIsBusy] = useState(false)
  const [name, setName] = useState('書桌左側')
  const [isNaming, setIsNaming] = useState(false)
  const picks = usePhotoPicks({
    max: MAX_PHOTOS,
    current: () => photos,
    add: (fresh) => setPhotos((list) => [...list, ...fresh]),
  })

  const amount = parsePositiveInteger(price)
  const missing = [!photos.length && '照片', !amount && '價格'].filter(Boolean)
  return (
    <Section title="Forms">
      <View className="gap-5">
        <FormFields locked={isBusy}>
          <Field label="照片（至少 1 張）" hint="第一張是封面。">
            <PhotoRow
              photos={photos}
              max={MAX_PHOTOS}
              onAdd={picks.pick}
              onRemove={({ uri }) => setPhotos((list) => list.filter((photo) => photo.uri !== uri))}
              picking={picks.picking}
            />
          </Field>
          <PriceField label="價格" value={price} onChangeText={setPrice} placeholder="1500" />
          <ChoiceChips
            label="比例"
            options={SCALES}
            labelOf={scaleLabel}
            value={scale}
            onChange={setScale}
            clearable
            scrolls
          />
          <MultiChoiceChips
            label="付款方式（可複選）"
            options={PAYMENT_METHODS}
            labelOf={paymentMethodLabel}
            values={methods}
            onChange={setMethods}
          />
          {methods.includes('meetup') && (
            <ChoiceChips
              label="面交縣市"
              options={TW_COUNTIES}
              labelOf={countyLabel}
              value={county}
              onChange={setCounty}
              clearable
            />
          )}
          <Card className="px-4">
            <SwitchRow label="可議價" value={negotiable} onChange={setNegotiable} />
            <SwitchRow
              label="Only accounts 7+ days old"
              hint="Or with at least one review. Everybody else sees the price, but can't bid."
              value={false}
              onChange={nothing}
              disabled
            />
          </Card>
        </FormFields>
        <SubmitButton
          label={amount ? `刊登 ${ntd(amount)}` : '刊登'}
          busy={isBusy}
          progress="正在上傳照片 1/3…"
          picking={picks.picking}
          missing={missing.length ? `還缺：${missing.join('、')}` : null}
          onPress={() => {
            setIsBusy(true)
            setTimeout(() => setIsBusy(false), 3000)
          }}
        />
      </View>
      <Row>
        <Button label={`Rename “${name}”`} variant="secondary" onPress={() => setIsNaming(true)} />
      </Row>
      <TextDialog
        visible={isNaming}
        title="重新命名"
        initial={name}
        maxLength={20}
        confirm="儲存"
        onClose={() => setIsNaming(false)}
        onSubmit={(text) => {
          setName(text)
          setIsNaming(false)
          toast('已儲存')
        }}
      />
    </Section>
  )
}
