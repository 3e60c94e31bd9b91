// For other modules that find and replace text as FIND does: the matches of a single text, and a replaced text that is
// still to be written into its object.
//
//   CKvFindCmdTextEditor editor;
//   if (editor.invoke(&mtext, false) == eOk && editor.getCharCounts(CKvFindCmdTextEditor::kMatchCase, L"door")) {
//     OdArray<CKvFindCmdTextEditor::struRepInfo> replaced;
//     editor.replaceAllMatchItems(CKvFindCmdTextEditor::kMatchCase, L"door", L"gate", replaced);
//   }
//   editor.closeEditor(&mtext, false);
//   getFindCmdSetVaule().toDo(&mtext);
#pragma once
#include <memory>

#include "core/array.h"
#include "geometry/matrix.h"

class FoundFrames;
class OdDbDimension;
class OdDbEntity;
class OdDbMText;
class OdDbText;
struct FoundText;
struct SearchOptions;

struct FindCmdSetVauleImpl {
  FindCmdSetVauleImpl();
  FindCmdSetVauleImpl(const FindCmdSetVauleImpl&);
  FindCmdSetVauleImpl& operator=(const FindCmdSetVauleImpl&);
  ~FindCmdSetVauleImpl();

  // Writes the text into the object, which must be open for write. False if no text is waiting.
  bool toDo(OdDbEntity* entity);

  OdString before, contents;  // with format codes
  OdString text;              // without them, for single-line text
  bool pending = false;

 private:
  void setFindValue(OdDbEntity* entity);  // only if it still has the text `before`
};
FindCmdSetVauleImpl& getFindCmdSetVaule();  // the result of the last replaceAllMatchItems()

// The order of the members and virtual functions is part of the interface.
class CKvFindCmdTextEditor final {
 public:
  enum Flags { kMatchCase = 1, kWholeWords = 2, kWidthsDiffer = 4, kAccentsDiffer = 8, kWildcards = 16 };
  // What has happened to the matches that the text had at first, in their order.
  struct struRepInfo {
    int replaced = 0;
    CString replacement;
  };

  CKvFindCmdTextEditor();
  CKvFindCmdTextEditor(const CKvFindCmdTextEditor&);
  CKvFindCmdTextEditor& operator=(const CKvFindCmdTextEditor&);
  ~CKvFindCmdTextEditor();

  // Takes the text of an object. If `shows` is set, findMatchItem() frames the match in the drawing.
  virtual OdResult invoke(OdDbDimension* dimension, bool shows);
  virtual OdResult invoke(OdDbText* text, bool shows);
  virtual OdResult invoke(OdDbMText* text, bool shows);
  // Replaces all matches that haven't been replaced yet.
  virtual void replaceAllMatchItems(int flags, const OdString& wanted, const OdString& replacement,
                                    OdArray<struRepInfo>& matches);
  virtual void replaceCurrentMatchItem(const OdString& replacement);
  // Writes the changed text into the object if `saves` is set.
  virtual void closeEditor(OdDbDimension* dimension, bool saves);
  virtual void closeEditor(OdDbText* text, bool saves);
  virtual void closeEditor(OdDbMText* text, bool saves);
  virtual CString getTextInTxtEditor() const;
  virtual CString getMTextContentsInTxtEditor() const;

  int getCharCounts(int flags, const OdString& wanted);  // number of matches
  // Makes this match the current one; false if it doesn't exist or has been replaced.
  bool findMatchItem(int flags, const CString& wanted, const CString& replacement, int match,
                     OdArray<struRepInfo>& matches, bool selects);
  void replaceSelPosMatchItemForHyperlink(int flags, const CString& wanted, const OdString& replacement, int match,
                                          OdArray<struRepInfo>& matches);

 private:
  OdResult load(const OdDbEntity* entity, bool shows);
  void close(OdDbEntity* entity, bool saves);
  void setContents(const OdString& contents);
  FindCmdSetVauleImpl value() const;

  std::shared_ptr<FoundText> found_;  // null: no text has been taken
  OdString before_;                   // as taken from the object, with format codes
  int match_ = -1;                    // the current one
  bool shows_ = false;

 public:
  OdGeMatrix3d transform;    // from the block that contains the object to the drawing
  bool transformed = false;  // false: ignores `transform`

 private:
  std::shared_ptr<FoundFrames> frames_;
};
