#include "text/exported_find_editor.h"

#include "annotation/dimension.h"
#include "entities/mtext.h"
#include "entities/text.h"
#include "tables/text_fields.h"
#include "text/found_frames.h"
#include "text/object_texts.h"

static OdString withCodes(const TextHolder& holder, const OdString& text) {
  return holder.hasCodes ? text : escapeFormatCodes(text);
}

// ---- The replaced text

FindCmdSetVauleImpl::FindCmdSetVauleImpl() = default;
FindCmdSetVauleImpl::FindCmdSetVauleImpl(const FindCmdSetVauleImpl&) = default;
FindCmdSetVauleImpl& FindCmdSetVauleImpl::operator=(const FindCmdSetVauleImpl&) = default;
FindCmdSetVauleImpl::~FindCmdSetVauleImpl() = default;

FindCmdSetVauleImpl& getFindCmdSetVaule() {
  static FindCmdSetVauleImpl value;
  return value;
}

bool FindCmdSetVauleImpl::toDo(OdDbEntity* entity) {
  if (!std::exchange(pending, false)) return false;
  setFindValue(entity);
  return true;
}

void FindCmdSetVauleImpl::setFindValue(OdDbEntity* entity) {
  const TextHolder* holder = textHolderOf(*entity);
  if (!holder) return;
  const std::vector<OdString> texts = holder->read(*entity);
  for (size_t i = 0; i < texts.size(); ++i) {
    if (withCodes(*holder, texts[i]) != before) continue;
    const TypedText typing(*entity);
    holder->write(*entity, i, holder->hasCodes ? contents : text);
    return;
  }
}

// ---- The editor

CKvFindCmdTextEditor::CKvFindCmdTextEditor() = default;
CKvFindCmdTextEditor::CKvFindCmdTextEditor(const CKvFindCmdTextEditor&) = default;
CKvFindCmdTextEditor& CKvFindCmdTextEditor::operator=(const CKvFindCmdTextEditor&) = default;
CKvFindCmdTextEditor::~CKvFindCmdTextEditor() = default;

static SearchOptions optionsFrom(int flags) {
  using Editor = CKvFindCmdTextEditor;
  return {.matchCase = (flags & Editor::kMatchCase) != 0,
          .wholeWords = (flags & Editor::kWholeWords) != 0,
          .wildcards = (flags & Editor::kWildcards) != 0,
          .accentsDiffer = (flags & Editor::kAccentsDiffer) != 0,
          .widthsDiffer = (flags & Editor::kWidthsDiffer) != 0};
}

// Number of matches in the present text that an original one has become: a replacement may contain the wanted text.
static int matchesNow(const CKvFindCmdTextEditor::struRepInfo& match, const OdString& wanted, int flags) {
  return match.replaced ? SearchedText(match.replacement, false).find(wanted, optionsFrom(flags)) : 1;
}

OdResult CKvFindCmdTextEditor::load(const OdDbEntity* entity, bool shows) {
  const TextHolder* holder = entity ? textHolderOf(*entity) : nullptr;
  if (!holder) return eInvalidInput;
  found_ = std::make_shared<FoundText>();
  found_->object = entity->objectId();
  if (transformed) found_->toWorld = transform;
  before_ = withCodes(*holder, holder->read(*entity)[0]);
  shows_ = shows;
  setContents(before_);
  return eOk;
}
OdResult CKvFindCmdTextEditor::invoke(OdDbDimension* dimension, bool shows) { return load(dimension, shows); }
OdResult CKvFindCmdTextEditor::invoke(OdDbText* text, bool shows) { return load(text, shows); }
OdResult CKvFindCmdTextEditor::invoke(OdDbMText* text, bool shows) { return load(text, shows); }

void CKvFindCmdTextEditor::setContents(const OdString& contents) {
  found_->text = SearchedText(contents, true);
  match_ = -1;
  frames_.reset();
}

void CKvFindCmdTextEditor::close(OdDbEntity* entity, bool saves) {
  if (entity && found_ && saves && found_->text.contents() != before_) value().toDo(entity);
  found_.reset();
  frames_.reset();
}
void CKvFindCmdTextEditor::closeEditor(OdDbDimension* dimension, bool saves) { close(dimension, saves); }
void CKvFindCmdTextEditor::closeEditor(OdDbText* text, bool saves) { close(text, saves); }
void CKvFindCmdTextEditor::closeEditor(OdDbMText* text, bool saves) { close(text, saves); }

FindCmdSetVauleImpl CKvFindCmdTextEditor::value() const {
  FindCmdSetVauleImpl value;
  value.before = before_;
  value.contents = getMTextContentsInTxtEditor();
  value.text = getTextInTxtEditor();
  value.pending = true;
  return value;
}

CString CKvFindCmdTextEditor::getTextInTxtEditor() const { return found_ ? found_->text.shown() : CString(); }
CString CKvFindCmdTextEditor::getMTextContentsInTxtEditor() const {
  return found_ ? found_->text.contents() : CString();
}

int CKvFindCmdTextEditor::getCharCounts(int flags, const OdString& wanted) {
  return found_ ? found_->text.find(wanted, optionsFrom(flags)) : 0;
}

bool CKvFindCmdTextEditor::findMatchItem(int flags, const CString& wanted, const CString&, int match,
                                         OdArray<struRepInfo>& matches, bool) {
  match_ = match;
  for (int i = 0; i < std::min(match, matches.length()); ++i)
    match_ += matchesNow(matches[size_t(i)], wanted, flags) - 1;
  const bool isReplaced = match >= 0 && match < matches.length() && matches[size_t(match)].replaced;
  if (match_ < 0 || match_ >= getCharCounts(flags, wanted) || isReplaced) match_ = -1;
  frames_.reset();
  if (match_ >= 0 && shows_) {
    frames_ = std::make_shared<FoundFrames>();
    frames_->show({found_, match_});
  }
  return match_ >= 0;
}

void CKvFindCmdTextEditor::replaceCurrentMatchItem(const OdString& replacement) {
  if (match_ < 0) return;
  found_->text.replace(match_, replacement);
  setContents(found_->text.contents());
}

void CKvFindCmdTextEditor::replaceSelPosMatchItemForHyperlink(int flags, const CString& wanted,
                                                              const OdString& replacement, int match,
                                                              OdArray<struRepInfo>& matches) {
  if (findMatchItem(flags, wanted, replacement, match, matches, false)) replaceCurrentMatchItem(replacement);
}

void CKvFindCmdTextEditor::replaceAllMatchItems(int flags, const OdString& wanted, const OdString& replacement,
                                                OdArray<struRepInfo>& matches) {
  const int count = getCharCounts(flags, wanted);
  if (!count) return;
  int now = 0;
  for (const struRepInfo& match : matches) {
    if (!match.replaced && now < count) found_->text.replace(now, replacement);
    now += matchesNow(match, wanted, flags);
  }
  for (; now < count; ++now) found_->text.replace(now, replacement);
  setContents(found_->text.contents());
  getFindCmdSetVaule() = value();
}
