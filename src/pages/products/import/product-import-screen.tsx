/*
 * Holds the one state of the import page and moves it from choosing a file to the preview and then
 * to the result. Each step hands its outcome up through a callback, and the next step gets it as a
 * prop.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { type AnalyzedFile, ImportPreview, importTitle } from './import-preview.tsx'
import { ImportResult } from './import-result.tsx'
import { ImportStart } from './import-start.tsx'
import type { ProductImportResult } from './run-import.ts'

/**
 * Each kind carries just what its step needs, so a result cannot be shown before there is one.
 */
type View =
  | { kind: 'start' }
  | { kind: 'preview'; file: AnalyzedFile }
  | { kind: 'result'; result: ProductImportResult }

/** Many products from a spreadsheet: choose a file, look at what it would do, write it. */
export function ProductImportScreen() {
  const navigate = useNavigate()
  const [view, setView] = useState<View>({ kind: 'start' })
  const leave = () => void navigate('/products')
  // Drops the analysed file too, so the next one is compared with freshly requested store data.
  const startAgain = () => setView({ kind: 'start' })
  return (
    <Page>
      {view.kind !== 'preview' && <PageHeader title={importTitle} onBack={leave} />}
      {view.kind === 'start' && <ImportStart onFile={(file) => setView({ kind: 'preview', file })} />}
      {view.kind === 'preview' && (
        <ImportPreview
          file={view.file}
          onLeave={leave}
          onOtherFile={startAgain}
          onDone={(result) => setView({ kind: 'result', result })}
        />
      )}
      {view.kind === 'result' && (
        <ImportResult result={view.result} onOtherFile={startAgain} onLeave={leave} />
      )}
    </Page>
  )
}
