// -PDFATTACH, -DWFATTACH and -DGNATTACH: underlays without dialogs.
#include "app/command.h"
#include "core/path.h"
#include "core/wildcards.h"
#include "database/transactions.h"
#include "editor/document.h"
#include "graphics/pdf_file.h"
#include "image/attach_file.h"
#include "prompts/prompts.h"
#include "services/folders.h"
#include "underlay/page_names.h"
#include "underlay/underlay_attach.h"
#include "underlay/underlay_placement.h"
#include "windows/resources.h"

namespace {

struct FileTexts {
  Text askPath, noFileName, notFound, notReadable;
  const wchar_t* extension;
  AttachKind kind;
};
constexpr FileTexts pdf{{52351, L"\nPath to PDF file to attach: "},
                        {52352, L"\nFilename cannot be blank"},
                        {52353, L"\n%s not found."},
                        {52354, L"\nInvalid or unsupported file."},
                        L".pdf",
                        AttachKind::kPdf};
constexpr FileTexts dwf{{52321, L"\nPath to DWF file to attach: "},
                        {52322, L"\nFilename cannot be blank"},
                        {52323, L"\n%s not found."},
                        {52324, L"\nInvalid or unsupported file."},
                        L".dwf",
                        AttachKind::kDwf};
constexpr FileTexts dgn{{21275, L"\n要附着的 DGN 文件的路径: "},
                        {21276, L"\n文件名不能为空"},
                        {21277, L"\n%s not found."},
                        {52324, L"\nInvalid or unsupported file."},
                        L".dgn",
                        AttachKind::kDgn};
constexpr Text askPage{52355, L"\nEnter page number or [?] <%s>: "}, askPages{52356, L"\nEnter page(s) to list <*>:"};
constexpr Text noPages{52357, L"\nNo matching pages found."}, noSuchPage{52358, L"\nThere is no %s in %s."};

// RTNORM with a file that exists, RTNONE when the dialog did it all.
HostStatus askFile(const FileTexts& texts, OdString& path) {
  for (;;) {
    OdString typed;
    if (const HostStatus status = kvedGetString(true, texts.askPath, typed); status != RTNORM) return status;
    typed.trim();
    if (typed == L"~") return chooseAndAttachFile(texts.kind, true), RTNONE;
    if (typed.empty()) {
      printfTerminalLsp(texts.noFileName);
      continue;
    }
    const OdString extension = fileExtension(typed).lower();
    const bool isComplete =
        texts.kind == AttachKind::kDgn ? !extension.empty() : extension == texts.extension || extension == L".dwfx";
    if (!isComplete) typed += texts.extension;
    if (kvedFindFile(typed, path) == RTNORM) return RTNORM;
    printfTerminalLsp(texts.notFound, typed);
  }
}

class CKvSubPdfattachCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"-PdfattachCmd"; }
  int execute() override;
  HostStatus askPageOf(const PdfFile& file, const OdString& path, OdString& page) const;
};

int CKvSubPdfattachCmd::execute() {
  const PasswordQuestions questions;
  OdString path, page;
  std::shared_ptr<const PdfFile> file;
  while (!file) {
    if (const HostStatus status = askFile(pdf, path); status != RTNORM) return status == RTNONE ? RTNORM : RTERROR;
    file = openPdf(path);
    if (!file) printfTerminalLsp(pdf.notReadable);
  }
  if (askPageOf(*file, path, page) != RTNORM) return RTERROR;
  Transaction transaction(curDatabase());  // nothing stays of a page that isn't placed
  if (UnderlayPlacement(definePdfPage(underlayNameFor(path), path, path, page)).run()) transaction.end();
  return RTNORM;
}

HostStatus CKvSubPdfattachCmd::askPageOf(const PdfFile& file, const OdString& path, OdString& page) const {
  const auto number = [&](int index) { return formatText(L"%d", index + 1); };
  for (;;) {
    page = number(0);
    OdString typed;
    if (const HostStatus status = kvedGetString(true, formatText(askPage, page), typed); status != RTNORM)
      return status;
    typed.trim();
    if (typed.empty()) return RTNORM;
    if (typed == L"?") {
      OdString wanted;
      if (const HostStatus status = kvedGetString(false, askPages, wanted); status != RTNORM) return status;
      bool isAny = false;
      for (int i = 0; i < file.pageCount(); ++i) {
        if (!wanted.empty() && !kvutWcMatchEx(number(i), wanted)) continue;
        kvutPrintf(L"\n%s", number(i));
        isAny = true;
      }
      if (!isAny) kvutPrintf(noPages);
      continue;
    }
    for (int i = 0; i < file.pageCount(); ++i) {
      if (typed == number(i)) return page = typed, RTNORM;
    }
    printfTerminalLsp(noSuchPage, typed, path);
  }
}
ANNOUNCE_COMMAND(CKvSubPdfattachCmd);

// These kinds can't be read here: each file is refused.
int refuseFiles(const FileTexts& texts) {
  for (OdString path;;) {
    if (const HostStatus status = askFile(texts, path); status != RTNORM) return status == RTNONE ? RTNORM : RTERROR;
    printfTerminalLsp(texts.notReadable);
  }
}

class CKvSubDwfattachCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"-DwfattachCmd"; }
  int execute() override { return refuseFiles(dwf); }
};
ANNOUNCE_COMMAND(CKvSubDwfattachCmd);

class CKvSubDgnattachCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"-DgnattachCmd"; }
  int execute() override { return refuseFiles(dgn); }
};
ANNOUNCE_COMMAND(CKvSubDgnattachCmd);

}  // namespace
