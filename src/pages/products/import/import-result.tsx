/*
 * Shows how an import ended, from the counts and failed rows that `runProductImport` returns. One
 * test, whether any row failed, decides the icon, the headline, the third pill and whether the
 * table of failed rows appears. It keeps no state and fetches nothing: both buttons only call back
 * to the parent, which chooses the next view.
 */
import { Button } from '#src/ui/button.tsx'
import { Card } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import { DataTable } from '#src/ui/data-table.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { StatPill } from '#src/ui/notice.tsx'
import { NewCategories, Reasons } from './import-preview.tsx'
import type { ProductImportResult } from './run-import.ts'

export interface ImportResultProps {
  result: ProductImportResult
  onOtherFile: () => void
  onLeave: () => void
}

export function ImportResult({ result, onOtherFile, onLeave }: ImportResultProps) {
  // These counts need not add up to the rows of the file: a totals row is neither sent nor given
  // errors, so it appears in none of them.
  const { created, updated, failed, categoriesCreated } = result
  // Failed rows include those that were never sent because of reading errors. With 8 rows created
  // and 2 held back, the server refused nothing, yet this is false and the table lists 2 rows.
  const isWhole = failed.length === 0
  return (
    <>
      <Card className="flex flex-col items-center gap-3 p-6">
        <Icon
          name={isWhole ? 'check_circle' : 'warning'}
          size={44}
          className={isWhole ? 'text-success' : 'text-warning'}
        />
        <h2 className="text-center font-extrabold text-lg text-primary-ink">
          {isWhole ? 'تم الاستيراد بنجاح' : 'انتهى الاستيراد، وبقيت صفوف لم تُكتب'}
        </h2>
        <ScrollRow>
          <StatPill label="أُضيف" tone="success" value={created} />
          <StatPill label="حُدّث" value={updated} />
          {!isWhole && <StatPill label="لم يُستورد" tone="danger" value={failed.length} />}
        </ScrollRow>
        <NewCategories names={categoriesCreated} />
        <div className="flex gap-2">
          <Button icon="upload" onClick={onOtherFile}>
            استيراد ملف آخر
          </Button>
          <Button variant="primary" onClick={onLeave}>
            تم
          </Button>
        </div>
      </Card>
      {!isWhole && (
        <section className="fills flex flex-col">
          <div className="list-card card">
            <DataTable
              rows={failed}
              rowKey={({ rowNumber }) => String(rowNumber)}
              columns={[
                {
                  key: 'row',
                  header: 'الصف',
                  ltr: true,
                  width: 72,
                  cell: ({ rowNumber }) => `#${rowNumber}`,
                },
                { key: 'name', header: 'الاسم', cell: ({ name }) => <Name>{name}</Name> },
                {
                  key: 'reason',
                  header: 'السبب',
                  // A row that the server refused has that one reason here; a row held back has
                  // all its reading errors.
                  cell: ({ reasons }) => <Reasons texts={reasons} />,
                },
              ]}
            />
          </div>
        </section>
      )}
    </>
  )
}
