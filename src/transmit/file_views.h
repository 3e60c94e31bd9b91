// The files of a package in trees and lists: their rows hold a PackageFile each.
#pragma once
#include "transmit/files.h"
#include "windows/tree_view.h"

class CListCtrl;

OdString sizeText(uint64_t size);
OdString dateText(int64_t modified);  // local time
// With the files that it needs, below the types of these.
void addToTree(const CTreeCtrl& tree, HTREEITEM parent, const PackageFile& file, const TransmittalSetup& setup,
               const OdString& references);
void showChecksIn(const CTreeCtrl& tree);
void showChecksIn(const CListCtrl& list);
