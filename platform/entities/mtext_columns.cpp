// Up to release 2013 DXF files store each column of a multiline text as a separate text. The first one lists the others
// in its extended data. This file joins and splits them.
#include "core/at_start.h"
#include "database/database.h"
#include "database/extended_data.h"
#include "database/field_guard.h"
#include "database/files/drawing_writer.h"
#include "database/objects_of_class.h"
#include "database/upcalls.h"
#include "entities/mtext.h"
#include "graphics/text_layout.h"

namespace {

// Converts between one multiline text with columns and a chain of texts with one column each. On
// the way in, joinAll visits the texts of a drawing, and join appends the contents of the listed
// texts to the first one, erases them and sets the columns. On the way out, columnsApart builds
// the separate texts from a stored one without changing it. Both directions share the three marks
// below, so whatever columnsApart writes between them must stay readable for columnsOf and join.
constexpr const wchar_t* application = L"ACAD";
constexpr const wchar_t *infoMark = L"ACAD_MTEXT_COLUMN_INFO", *columnsMark = L"ACAD_MTEXT_COLUMNS",
                        *heightMark = L"ACAD_MTEXT_DEFINED_HEIGHT";

OdResBufList takeRun(OdResBufList& data, const OdString& mark) {
  return takeBetween(data, {1000, mark + L"_BEGIN"}, {1000, mark + L"_END"});
}

void addRun(OdResBufList& data, const OdString& mark, const OdResBufList& run) {
  data.emplace_back(1000, mark + L"_BEGIN");
  data.insert(data.end(), run.begin(), run.end());
  data.emplace_back(1000, mark + L"_END");
}

// The extended data are pairs of a code and its value; code 50 is followed by the number of column heights and the
// heights.
OdDbMText::Columns columnsOf(const OdResBufList& run, int& type, bool& isAutomatic) {
  OdDbMText::Columns columns;
  // The bound i + 1 leaves out a trailing code without a value. For example, 76, 3, 48, 40.0, 50,
  // 2, 10.0, 0.0 gives three columns of width 40 with the heights 10 and 0.
  for (size_t i = 0; i + 1 < run.size(); i += 2) {
    const OdResBuf& value = run[i + 1];
    switch (run[i].integer()) {
      case 75:
        type = int(std::clamp<int64_t>(value.integer(), 0, 2));
        break;
      case 79:
        isAutomatic = value.integer();
        break;
      case 76:
        columns.count = int(std::clamp<int64_t>(value.integer(), 0, 1000));
        break;
      case 78:
        columns.reversed = value.integer();
        break;
      case 48:
        columns.width = std::max(value.real(), 0.0);
        break;
      case 49:
        columns.gutter = std::max(value.real(), 0.0);
        break;
      case 50:
        // Takes everything up to the end of the run as heights and doesn't check the number before
        // them, so this code has to come last, as columnsApart writes it.
        for (size_t j = i + 2; j < run.size(); ++j) columns.heights.push_back(std::max(run[j].real(), 0.0));
        i = run.size();
        break;
    }
  }
  // The file holds the number of columns at the time of writing. With automatic height that number
  // follows from the text, so it becomes 0, "as many as needed".
  if (type == OdDbMText::kDynamicColumns && isAutomatic) columns.count = 0;
  return columns;
}

void join(OdDbMText& text, OdResBufList data) {
  const OdResBufList info = takeRun(data, infoMark), others = takeRun(data, columnsMark),
                     height = takeRun(data, heightMark);
  for (const OdResBuf& item : height) {
    // A height the text already has takes precedence over the one in the extended data.
    if (item.type == 1040 && !text.height()) text.setHeight(std::max(item.real(), 0.0));
  }
  if (!info.empty()) {
    int type = 0;
    bool isAutomatic = false;
    const OdDbMText::Columns columns = columnsOf(info, type, isAutomatic);
    std::vector<OdString> parts{text.contents()};
    for (const OdResBuf& item : others) {
      if (item.type != 1005) continue;
      const auto next = open<OdDbMText>(text.database()->getOdDbObjectId(OdDbHandle(item.text())), OdDb::kForWrite,
                                        kOpenOnLockedLayer);
      // Handles that lead to no text are skipped and the remaining columns are still joined. A
      // text that lists itself must not be erased here.
      if (!next || next.get() == &text) continue;
      parts.push_back(next->contents());
      next->erase();
    }
    const FieldGuard sameText(text);
    text.setContents(wholeText(text.textHeight(), parts));
    // Without a width the contents are still joined, but the text gets no columns.
    if (columns.width > 0) {
      text.setColumns(columns);
      text.setColumnType(type);
      text.setColumnAutoHeight(isAutomatic);
    }
  }
  // Writes back what the three runs left over.
  text.setXData(data);
}

// The height may be missing in the file.
void giveHeight(OdDbMText& text) {
  const double ofStyle = textStyleOf(text.textStyle()).textSize;
  text.setTextHeight(ofStyle > 0 ? ofStyle : text.database()->textsize());
}

void joinAll(OdDbDatabase* drawing) {
  const auto isMark = [](const OdResBuf& item) { return item.type == 1000 && item.text().starts_with(L"ACAD_MTEXT_"); };
  for (OdDbObjectId id : objectsOfClass(*drawing, OdDbMText::desc())) {
    OdResBufList data;
    // If the text can't be opened, this height and the empty data make both steps below skip it,
    // so neither dereferences a null pointer.
    double height = 1;
    if (const auto text = open<OdDbMText>(id))  // null if the text has already been joined to another one
    {
      data = text->xData(application);
      height = text->textHeight();
    }
    // Has to come before join, which passes the text height to wholeText.
    if (height <= 0) giveHeight(*open<OdDbMText>(id, OdDb::kForWrite, kOpenOnLockedLayer));
    if (std::ranges::any_of(data, isMark)) join(*open<OdDbMText>(id, OdDb::kForWrite, kOpenOnLockedLayer), data);
  }
}

const AtStart isSet([] { addDefaultContents(joinAll); });

}  // namespace

// Returns nothing if the object isn't a multiline text or has no column type or width. Otherwise
// the caller must give the second and later texts consecutive handles from nextHandle on, in the
// order returned, because the first text refers to them by these numbers.
std::vector<std::unique_ptr<OdDbObject>> columnsApart(const OdDbObject& object, uint64_t nextHandle) {
  std::vector<std::unique_ptr<OdDbObject>> texts;
  const auto* whole = castTo<OdDbMText>(&object);
  const int type = whole ? whole->storedColumnType() : 0;
  const OdDbMText::Columns columns = whole ? whole->storedColumns() : OdDbMText::Columns();
  if (!type || columns.width <= 0) return texts;

  bool isAutomatic = false;
  whole->getColumnAutoHeight(isAutomatic);
  const std::vector<OdString> parts = whole->columnContents();
  // A fixed count can exceed the filled columns: with 3 columns and 2 parts, 76 gets 3 and 47 gets
  // 2. A count of 0 becomes the number of parts.
  const int count = std::max(columns.count, int(parts.size()));
  OdResBufList info = {{1070, 75}, {1070, type},          {1070, 79}, {1070, int(isAutomatic)},
                       {1070, 76}, {1070, count},         {1070, 78}, {1070, int(columns.reversed)},
                       {1070, 48}, {1040, columns.width}, {1070, 49}, {1040, columns.gutter}};
  if (!columns.heights.empty()) {
    info.insert(info.end(), {{1070, 50}, {1070, int(columns.heights.size())}});
    for (double height : columns.heights) info.emplace_back(1040, height);
  }
  OdResBufList others = {{1070, 47}, {1070, int(parts.size())}};  // empty columns have no text object
  auto plain = cloneOf(*whole);  // extended data of other applications stay with the first column
  plain->setColumnType(OdDbMText::kNoColumns);
  plain->setColumns({});
  plain->setContents({});
  // Each piece wraps at the column width, not at that of the whole text.
  plain->setWidth(columns.width);
  OdResBufList data = whole->xData();
  for (const OdResBuf& item : data)
    if (item.type == 1001) plain->setXData({item});
  // With a width of 40 and a gutter of 5, the third column lies 90 along the text direction, or
  // -90 if reversed.
  const OdGeVector3d step = whole->direction() * ((columns.width + columns.gutter) * (columns.reversed ? -1 : 1));
  for (size_t i = 0; i < parts.size(); ++i) {
    auto text = cloneOf(*plain);
    text->setContents(parts[i]);
    text->setLocation(whole->location() + step * double(i));
    // The first text holds the list and isn't in it, so the second one gets nextHandle itself.
    if (i) others.emplace_back(1005, OdDbHandle(nextHandle + i - 1).ascii());
    texts.push_back(std::move(text));
  }
  texts.front()->setXData(data);
  // Starts from the existing data of this application, so that the runs are added to them instead
  // of replacing them.
  data = whole->xData(application);
  if (data.empty()) data = {{1001, application}};
  addRun(data, infoMark, info);
  if (count > 1) addRun(data, columnsMark, others);
  if (whole->height() > 0) addRun(data, heightMark, {{1070, 46}, {1040, whole->height()}});
  texts.front()->setXData(data);
  return texts;
}
