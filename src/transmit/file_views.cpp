#include "transmit/file_views.h"

#include <ctime>

#include "windows/list_view.h"

OdString sizeText(uint64_t size) {
  if (size < 1024) return formatText(L"%d bytes", int(size));
  const double kilobytes = double(size) / 1024;
  return kilobytes < 1024 ? formatText(L"%.1f KB", kilobytes) : formatText(L"%.1f MB", kilobytes / 1024);
}

OdString dateText(int64_t modified) {
  const std::time_t time = modified;
  std::tm local{};
  localtime_r(&time, &local);
  return formatText(L"%04d-%02d-%02d %02d:%02d:%02d", local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
                    local.tm_hour, local.tm_min, local.tm_sec);
}

void addToTree(const CTreeCtrl& tree, HTREEITEM parent, const PackageFile& file, const TransmittalSetup& setup,
               const OdString& references) {
  if (!file.isFound || !PackageFiles::isWanted(file, setup)) return;
  if (file.kind != PackageFile::kDrawing && file.parent) {
    const OdString type = file.kind == PackageFile::kReference ? references : file.type;
    HTREEITEM group = tree.GetChildItem(parent);
    while (group && (tree.GetItemData(group) || tree.GetItemText(group) != type))
      group = tree.GetNextSiblingItem(group);
    if (!group) tree.SetCheckable(group = tree.InsertItem(type, parent), false);
    parent = group;
  }
  const HTREEITEM made = tree.InsertItem(file.name(), parent);
  tree.SetItemData(made, reinterpret_cast<LPARAM>(&file));
  tree.SetCheck(made, file.isChecked);
  if (file.kind == PackageFile::kReference && setup.bindsReferences) tree.SetCheckable(made, false);
  for (const auto& needed : file.children) addToTree(tree, made, *needed, setup, references);
}

static void showChecks(const CTreeCtrl& tree, HTREEITEM at) {
  for (; at; at = tree.GetNextSiblingItem(at)) {
    if (const auto* file = reinterpret_cast<const PackageFile*>(tree.GetItemData(at)))
      tree.SetCheck(at, file->isChecked);
    showChecks(tree, tree.GetChildItem(at));
  }
}

void showChecksIn(const CTreeCtrl& tree) { showChecks(tree, tree.GetRootItem()); }

void showChecksIn(const CListCtrl& list) {
  for (int row = 0; row < list.GetItemCount(); ++row)
    list.SetCheck(row, reinterpret_cast<const PackageFile*>(list.GetItemData(row))->isChecked);
}
