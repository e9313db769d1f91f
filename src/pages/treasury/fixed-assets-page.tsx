/*
 * Lists the fixed assets with cost, accumulated depreciation and book value, and is the starting
 * point for adding an asset, opening one, or posting a month's depreciation for all of them. One
 * dialog state decides which dialog is open, and the monthly run belongs to the page, so it goes
 * on after its month picker has closed. Successful actions refresh fixedAssetQueries, from which
 * the list, the totals and the opened asset are drawn again. The table footer and the export share
 * totalsOf, so they show the same sums.
 */
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  assetBookValue,
  assetStatusLabel,
  type FixedAsset,
  fixedAssetQueries,
  fixedAssetsService,
  isAssetDisposed,
  monthlyDepreciation,
  useFixedAssets,
} from '#src/domain/accounting/fixed-assets.ts'
import { TotalCell } from '#src/domain/accounting/journal-lines-table.tsx'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { AssetDetailDialog } from './asset-detail-dialog.tsx'
import { DepreciationMonthPicker } from './depreciation-month-picker.tsx'
import { NewAssetDialog } from './new-asset-dialog.tsx'
import { runText } from './run-text.ts'

/**
 * Used as button text, tooltip and title of the month picker, so the three stay alike.
 */
const runAllTitle = 'ترحيل إهلاك الشهر لكل الأصول'

/** What the store owns for years, with what each thing cost and is still worth. */
export default function FixedAssetsPage() {
  const api = useApi()
  const money = useMoney()
  // Hides the buttons for the monthly run and for a new asset. The export and the opening of a row
  // do not depend on it.
  const mayWrite = useHasPermission('fixed_assets')
  const query = useFixedAssets()
  // The empty list serves the totals, the export and the lookup while nothing is loaded. ListBody
  // gets query.data itself, so it can still tell "not loaded" from "no assets".
  const assets = query.data ?? []
  // Either a plain word for the two dialogs that need no data, or an object that carries the
  // clicked asset. Being one value, it keeps two dialogs from being open at once.
  const [dialog, setDialog] = useState<'new' | 'month' | { asset: FixedAsset } | null>(null)
  // The null check is needed because typeof null is also 'object'. The asset held here is as it
  // was when clicked; the dialog below looks up its id in the current list first, so it shows
  // fresh values after a refresh, and falls back to this one if the id is no longer listed.
  const opened = dialog !== null && typeof dialog === 'object' ? dialog.asset : null
  const close = () => setDialog(null)

  // The period goes through as the action's input, and the key that useAction hands over is passed
  // on to the service. The period comes back in the success text, so the message names the month
  // that was run and not one picked later.
  const runAll = useAction({
    call: (period: string, key) => fixedAssetsService.runAll(api, period, key),
    // A run that posts nothing is a success too, but gets its own sentence. With posted at 0 the
    // text says nothing was due; with 3 it gives the number of instalments and their sum.
    success: (result, period) =>
      runText(
        result,
        result.posted === 0
          ? `لا توجد أقساط مستحقة للترحيل لفترة ${period}`
          : `رُحّل ${result.posted} قسطاً بمبلغ ${money.format(result.amount)} لفترة ${period}`,
      ),
    failure: 'تعذّر ترحيل الإهلاك',
    refresh: fixedAssetQueries,
  })

  // Builds a money column from a header and a function that picks the amount. The header is also
  // the column's key, so two figure columns must not have the same header.
  const figure = (header: string, amount: (asset: FixedAsset) => number): DataTableColumn<FixedAsset> => ({
    key: header,
    header,
    align: 'figure',
    cell: (asset) => <span className="num">{money.format(amount(asset))}</span>,
  })

  return (
    <Page>
      <PageHeader
        title="الأصول الثابتة"
        actions={
          <>
            {mayWrite && (
              <Button
                size="sm"
                icon="history"
                loading={runAll.busy}
                title={runAllTitle}
                onClick={() => setDialog('month')}
              >
                {runAllTitle}
              </Button>
            )}
            <ExportButton disabled={assets.length === 0} payload={() => assetsExport(assets, money)} />
            {mayWrite && (
              <Button size="sm" variant="primary" icon="plus" onClick={() => setDialog('new')}>
                أصل جديد
              </Button>
            )}
          </>
        }
      />
      <ListBody
        query={query}
        rows={query.data}
        rowKey={({ id }) => id}
        onRowClick={(asset) => setDialog({ asset })}
        columns={[
          { key: 'code', header: 'الكود', ltr: true, cell: ({ code }) => code },
          {
            key: 'name',
            header: 'اسم الأصل',
            minWidth: '12rem',
            cell: (asset) => <AssetName asset={asset} />,
          },
          {
            key: 'bought',
            header: 'تاريخ الشراء',
            ltr: true,
            // Shown through formatDate, as in the export, so the screen and the exported table
            // write the date alike.
            cell: ({ purchase_date }) => formatDate(purchase_date),
          },
          figure('التكلفة', ({ cost }) => cost),
          figure('مجمّع الإهلاك', (asset) => asset.accumulated_depreciation),
          figure('صافي القيمة', assetBookValue),
        ]}
        card={(asset) => (
          <RowCard
            title={<AssetName asset={asset} />}
            notes={
              <>
                <span className="num font-mono">{asset.code}</span>
                <span>
                  التكلفة <span className="num">{money.format(asset.cost)}</span>
                </span>
              </>
            }
            end={<b className="num">{money.format(assetBookValue(asset))}</b>}
          />
        )}
        footer={
          <tr>
            <TotalCell span={3}>الإجمالي</TotalCell>
            {totalsOf(assets).map((sum, place) => (
              <TotalCell key={String(place)} figure>
                {money.format(sum)}
              </TotalCell>
            ))}
          </tr>
        }
        empty={{ icon: 'assets', title: 'لا توجد أصول ثابتة' }}
      />
      {dialog === 'new' && <NewAssetDialog onClose={close} />}
      {dialog === 'month' && (
        <DepreciationMonthPicker
          title={runAllTitle}
          onClose={close}
          onPick={(period) => {
            // Closing first takes the picker off the screen at once. The run is not awaited; its
            // progress shows on the header button through runAll.busy.
            close()
            void runAll.run(period)
          }}
        />
      )}
      {opened && (
        <AssetDetailDialog asset={assets.find(({ id }) => id === opened.id) ?? opened} onClose={close} />
      )}
    </Page>
  )
}

/**
 * Used in both the table and the card. A disposed asset is greyed and struck through, while the
 * badge appears for any status but 'active', so an asset can carry a badge without being struck
 * through.
 */
function AssetName({ asset }: { asset: FixedAsset }) {
  const isGone = isAssetDisposed(asset)
  return (
    <span className="flex min-w-0 items-center gap-2">
      <Icon name="assets" size={16} className={isGone ? 'text-hint' : 'text-primary'} />
      <Name className={classNames('font-semibold', isGone && 'text-hint line-through')}>{asset.name}</Name>
      {asset.status !== 'active' && <ToneBadge>{assetStatusLabel(asset)}</ToneBadge>}
    </span>
  )
}

/** Cost, what is written off, and what is left, of all that the store still has: as in the balance sheet. */
const totalsOf = (assets: readonly FixedAsset[]): number[] =>
  [
    (asset: FixedAsset) => asset.cost,
    (asset: FixedAsset) => asset.accumulated_depreciation,
    assetBookValue,
  ].map((amount) => assets.reduce((sum, asset) => (isAssetDisposed(asset) ? sum : sum + amount(asset)), 0))

/**
 * Lists disposed assets as rows but leaves them out of the footer, because totalsOf skips them.
 * With one asset of cost 1000 in use and one of 500 disposed, there are two rows and a cost total
 * of 1000. The status column tells the reader which rows are not counted.
 */
function assetsExport(assets: readonly FixedAsset[], money: MoneyFormatter): ExportTable {
  // The order is that of the functions inside totalsOf: cost, accumulated depreciation, book
  // value. It yields three sums even for an empty list, each 0, so the defaults here are for the
  // type checker.
  const [cost = 0, accumulated = 0, net = 0] = totalsOf(assets)
  // Columns, rows and footer have eleven cells each, matched by position. The blanks in the footer
  // keep the three sums under cost, accumulated depreciation and book value; a new column needs a
  // cell in all three places.
  return {
    title: 'الأصول الثابتة',
    fileBaseName: 'fixed_assets',
    columns: [
      'الكود',
      'اسم الأصل',
      'الفئة',
      'تاريخ الشراء',
      'التكلفة',
      'القيمة التخريدية',
      'العمر',
      'القسط الشهري',
      'مجمّع الإهلاك',
      'صافي القيمة',
      'الحالة',
    ],
    rows: assets.map((asset) => [
      asset.code,
      asset.name,
      asset.category ?? '',
      formatDate(asset.purchase_date),
      money.format(asset.cost),
      money.format(asset.salvage_value),
      `${asset.life_months} شهر`,
      money.format(monthlyDepreciation(asset)),
      money.format(asset.accumulated_depreciation),
      money.format(assetBookValue(asset)),
      assetStatusLabel(asset),
    ]),
    footerTotals: [
      'الإجمالي',
      '',
      '',
      '',
      money.format(cost),
      '',
      '',
      '',
      money.format(accumulated),
      money.format(net),
      '',
    ],
  }
}
