// The files of a package in trees and lists: their rows hold a PackageFile each.
#pragma once
#include "transmit/files.h"

class CListCtrl;
class CTreeCtrl;

OdString sizeText(uint64_t size);
OdString dateText(int64_t modified);  // local time
void showChecksIn(const CTreeCtrl& tree);
void showChecksIn(const CListCtrl& list);
