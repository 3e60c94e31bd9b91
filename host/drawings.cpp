#include "drawings.h"

#include <fstream>

#include "core/path.h"
#include "core/variables.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/reactors.h"
#include "database/styles/view_records.h"
#include "editor/document.h"
#include "output_file.h"

namespace {

enum DrawingChanges { kObjectsChanged = 1, kVariablesChanged = 4, kViewChanged = 16 };

// Notes what changed in each drawing since it was read or saved: DBMOD.
class ChangeRecord final : public OdDbDatabaseReactor, KvApDocManagerReactor {
 public:
  static ChangeRecord& instance() {
    static ChangeRecord& record = *new ChangeRecord;
    return record;
  }
  int& of(const OdDbDatabase* drawing) { return changes_[drawing]; }

 private:
  ChangeRecord() {
    kvDocManagerPtr()->addReactor(this);
    computeVariable(L"DBMOD", [this] { return OdResBuf(RTSHORT, curDatabase() ? of(curDatabase()) : 0); });
  }
  void note(const OdDbDatabase* drawing, const OdDbObject* object) {
    of(drawing) |= castTo<OdDbAbstractViewTableRecord>(object) ? kViewChanged : kObjectsChanged;
  }
  void objectAppended(const OdDbDatabase* drawing, const OdDbObject* object) override { note(drawing, object); }
  void objectModified(const OdDbDatabase* drawing, const OdDbObject* object) override { note(drawing, object); }
  void objectErased(const OdDbDatabase* drawing, const OdDbObject* object, bool) override { note(drawing, object); }
  void headerSysVarChanged(const OdDbDatabase* drawing, const OdString&) override { of(drawing) |= kVariablesChanged; }
  void documentCreated(KvApDocument* document) override {
    document->database()->addReactor(this);
    of(document->database()) = 0;
  }
  void goodbye(const OdDbDatabase* drawing) override { changes_.erase(drawing); }

  std::map<const OdDbDatabase*, int> changes_;
};

bool isDxf(const OdString& path) { return equalNoCase(fileExtension(path), L".dxf"); }

// Binary drawings of other programs start with their version: AC1032.
bool isOfAnotherProgram(const OdString& path) {
  char start[4] = {};
  std::ifstream(nativePath(path), std::ios::binary).read(start, sizeof start);
  return std::string_view(start, sizeof start) == "AC10";
}

OdString reason(OdResult result, const OdString& path, const OdString& problem) {
  switch (result) {
    case eOk:
      return {};
    case eFileNotFound:
      return formatText(L"There is no drawing %s", path);
    case eFileAccessErr:
      return formatText(L"%s can't be read: no permission", path);
    case eNotADrawing:
      if (isOfAnotherProgram(path))
        return formatText(L"%s is a drawing of another program: save it there as .dxf", path);
      return formatText(L"%s is no drawing that this program reads", path);
    default:
      return formatText(L"%s is damaged: %s", path, problem);
  }
}

void open(std::unique_ptr<OdDbDatabase> drawing, const OdString& title) {
  ChangeRecord::instance();
  kvDocManagerPtr()->open(std::move(drawing), title);
}

}  // namespace

void newDrawing() {
  static int count = 0;
  open(std::make_unique<OdDbDatabase>(), formatText(L"Drawing%d", ++count));
}

OdString openDrawing(const OdString& name) {
  const OdString path = absolutePath(name);
  KvApDocument* known = lmutads::findDwgDoc(path);
  for (const auto& document : kvDocManagerPtr()->documents()) {  // one without a file is known by its title
    const bool isNew = document->fileName().empty() && !fileExists(path);
    if (isNew && equalNoCase(document->title(), name)) known = document.get();
  }
  if (known) return kvDocManagerPtr()->activate(known), OdString();
  auto drawing = std::make_unique<OdDbDatabase>(false);
  OdString problem;
  const OdResult result = isDxf(path) ? drawing->dxfIn(path, &problem) : drawing->readDwgFile(path, &problem);
  if (result == eOk) {
    loadReferences(*drawing);
    drawing->clearUndo();
    open(std::move(drawing), fileName(path));
  }
  return reason(result, name, problem);
}

static OdString withUsualExtension(const OdString& name) {
  return fileExtension(name).empty() ? withExtension(name, L".dwg") : name;
}

OdString problemWithDrawingName(const OdString& name) {
  return problemWithOutput(withUsualExtension(name), L".dwg .dxf .dwt");
}

OdString saveDrawing(KvApDocument* document, const OdString& name) {
  const OdString problem = problemWithDrawingName(name);
  if (!problem.empty()) return problem;
  const OdString path = absolutePath(withUsualExtension(name));
  const KvApDocument* other = lmutads::findDwgDoc(path);
  if (other && other != document) return formatText(L"%s is open as another drawing", name);
  OdDbDatabase* drawing = document->database();
  const OdResult result =
      isDxf(path) ? drawing->dxfOut(path, 16, OdDb::k2018) : drawing->saveAs(path, true, OdDb::k2018);
  if (result != eOk) return writingFailed(name);
  drawing->setFilename(path);
  ChangeRecord::instance().of(drawing) = 0;
  return {};
}

bool isChanged(KvApDocument* document) {
  return ChangeRecord::instance().of(document->database()) & (kObjectsChanged | kVariablesChanged);
}

void closeDrawings() {
  while (KvApDocument* document = kvDocManagerPtr()->curDocument()) kvDocManagerPtr()->close(document);
}
