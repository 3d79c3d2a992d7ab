import * as Clipboard from 'expo-clipboard'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { ScrollView, Text, View } from 'react-native'

import { Button } from '@/components/core/Button'
import { IconButton } from '@/components/core/IconButton'
import { formatLabLog, mergedLabLog, pacingLine, type LabLog } from '@/lib/cabinet/page/labLog'
import { useInsets } from '@/lib/core/theme'

const COPY = {
  idle: 'cabinetLab.copyDiagnostics',
  copied: 'cabinetLab.diagnosticsCopied',
  failed: 'cabinetLab.diagnosticsCopyFailed',
} as const
const COPY_SHOWN_MS = 1500

interface DiagnosticsPanelProps {
  log: LabLog
  onClose: () => void
}

/** Shows the designer page's diagnostics to its maintainers. The log is in English only. */
export function DiagnosticsPanel({ log, onClose }: DiagnosticsPanelProps) {
  const { t } = useTranslation('collection')
  const { bottom } = useInsets()
  const [copies, setCopies] = useState<{ status: keyof typeof COPY }>({ status: 'idle' })
  useEffect(() => {
    if (copies.status === 'idle') return
    const timer = setTimeout(() => setCopies({ status: 'idle' }), COPY_SHOWN_MS)
    return () => clearTimeout(timer)
  }, [copies])

  const copy = () =>
    Clipboard.setStringAsync(formatLabLog(log)).then(
      () => setCopies({ status: 'copied' }),
      () => setCopies({ status: 'failed' }),
    )
  const entries = mergedLabLog(log).reverse()
  return (
    <View
      style={{ paddingBottom: bottom }}
      className="absolute bottom-0 left-0 right-0 h-[55%] border-t border-line bg-surface"
    >
      <View className="flex-row items-center gap-2 py-1 pl-4 pr-1">
        <Text accessibilityRole="header" className="flex-1 text-base font-bold text-ink">
          {t('cabinetLab.diagnostics')}
        </Text>
        <View accessibilityLiveRegion="polite">
          <Button
            variant="ghost"
            size="sm"
            label={t(COPY[copies.status])}
            onPress={() => void copy()}
          />
        </View>
        <IconButton icon="close" label={t('cabinetLab.closeDiagnostics')} onPress={onClose} />
      </View>
      <ScrollView contentContainerClassName="gap-4 px-4 pb-4">
        <Section title="Latest probe">
          <Line text={log.probe ? JSON.stringify(log.probe, null, 1) : 'No probe yet'} />
        </Section>
        <Section title="Frame pacing (main thread, not 3D fps)">
          <Line text={pacingLine(log)} />
        </Section>
        <Section title={`Events (${entries.length}, newest first)`}>
          {entries.map(({ t: time, kind, text }, i) => (
            <Line
              key={entries.length - i}
              text={`${new Date(time).toISOString().slice(11, 23)} [${kind}] ${text}`}
              isFailure={kind === 'crash' || kind === 'error'}
            />
          ))}
        </Section>
      </ScrollView>
    </View>
  )
}

function Section({ title, children }: { title: string; children: React.ReactNode }) {
  return (
    <View className="gap-1">
      <Text className="text-sm font-semibold text-ink">{title}</Text>
      {children}
    </View>
  )
}

function Line({ text, isFailure = false }: { text: string; isFailure?: boolean }) {
  return (
    <Text selectable className={`text-xs ${isFailure ? 'text-danger' : 'text-muted'}`}>
      {text}
    </Text>
  )
}
