/*
 * Turns a choice from a drop-down menu into a command with its answers already given. The tables
 * below describe each menu entry as data; the constructor makes one button per menu, and a click
 * on it opens the menu. The chosen entry is then run as a command that gets clicks and typed text
 * as if the user had entered them. The table and cells come from the latest call of show(), so it
 * has to be called whenever the selection changes.
 */
#include "cell_bar.h"

#include "editor/coordinates.h"
#include "editor/session.h"
#include "shortcuts.h"
#include "tables/cell_address.h"
#include "text_bar.h"
#include "windows/device_context.h"
#include "windows/main_window.h"
#include "windows/menu.h"
#include "windows/window.h"

namespace {

// Runs a command for the selected cells and answers its questions.
struct Tool {
  // An ampersand marks the letter that chooses the entry by keyboard.
  const wchar_t* caption;
  // This also decides how run() names the cells: by one click and a typed address, or by clicks on
  // two opposite corner cells.
  enum { kEdit, kTools } command;  // EDITTABLECELL or TABLETOOLS
  // Typed after the cells have been given, so the words must follow the order in which the command
  // asks. By CAD convention, the underscore marks a keyword that doesn't depend on the language of
  // the program.
  const wchar_t* answers;
};
constexpr Tool rowTools[] = {{L"Insert &above", Tool::kEdit, L"_Operation _insertABove"},
                             {L"Insert &below", Tool::kEdit, L"_Operation _insertBElow"},
                             {L"&Delete rows", Tool::kEdit, L"_Operation _deleteROw"}};
constexpr Tool columnTools[] = {{L"Insert to the &left", Tool::kEdit, L"_Operation _insertLEft"},
                                {L"Insert to the &right", Tool::kEdit, L"_Operation _insertRIght"},
                                {L"&Delete columns", Tool::kEdit, L"_Operation _deleteCOlumn"}};
constexpr Tool mergeTools[] = {{L"Merge &all", Tool::kEdit, L"_Operation _Merge _mergeAll"},
                               {L"Merge by &row", Tool::kEdit, L"_Operation _Merge _mergeHorizontal"},
                               {L"Merge by &column", Tool::kEdit, L"_Operation _Merge _mergeVertical"},
                               {L"&Unmerge", Tool::kEdit, L"_Operation _Unmerge"}};
constexpr Tool alignTools[] = {{L"Top left", Tool::kEdit, L"_Format _ALignment _TL"},
                               {L"Top center", Tool::kEdit, L"_Format _ALignment _TC"},
                               {L"Top right", Tool::kEdit, L"_Format _ALignment _TR"},
                               {L"Middle left", Tool::kEdit, L"_Format _ALignment _ML"},
                               {L"Middle center", Tool::kEdit, L"_Format _ALignment _MC"},
                               {L"Middle right", Tool::kEdit, L"_Format _ALignment _MR"},
                               {L"Bottom left", Tool::kEdit, L"_Format _ALignment _BL"},
                               {L"Bottom center", Tool::kEdit, L"_Format _ALignment _BC"},
                               {L"Bottom right", Tool::kEdit, L"_Format _ALignment _BR"}};
constexpr Tool formatTools[] = {{L"&Borders...", Tool::kTools, L"Borders"},
                                {L"Back&ground color...", Tool::kEdit, L"_Format _BGcolor"},
                                {L"&Data format...", Tool::kTools, L"DataFormat"},
                                {L"&Match cell", Tool::kTools, L"Match"},
                                {L"Cell &styles...", Tool::kTools, L"ManageStyles"},
                                {L"&New cell style...", Tool::kTools, L"NewStyle"},
                                {L"Sa&ve as cell style...", Tool::kTools, L"SaveStyle"},
                                {L"&Properties", Tool::kTools, L"Properties"}};
constexpr Tool lockTools[] = {{L"Lock &contents", Tool::kEdit, L"_Content _Lock"},
                              {L"&Unlock contents", Tool::kEdit, L"_Content _Unlock"},
                              {L"Lock &format", Tool::kEdit, L"_Format _Lock"},
                              {L"U&nlock format", Tool::kEdit, L"_Format _Unlock"}};
constexpr Tool insertTools[] = {{L"&Block...", Tool::kTools, L"INsertblock"},
                                {L"&Field...", Tool::kEdit, L"_Operation _insertFIeld"},
                                {L"&Sum", Tool::kTools, L"Sum"},
                                {L"&Average", Tool::kTools, L"Average"},
                                {L"&Count", Tool::kTools, L"COunt"},
                                {L"C&ell", Tool::kTools, L"CEll"},
                                {L"F&ormula", Tool::kTools, L"FOrmula"},
                                {L"&Manage contents...", Tool::kEdit, L"_Content _Manage"}};
constexpr Tool linkTools[] = {
    {L"&Link cells...", Tool::kTools, L"LinkData"},     {L"&Update from source", Tool::kTools, L"UpdateLinks"},
    {L"&Write to source", Tool::kTools, L"WriteLinks"}, {L"&Open source", Tool::kTools, L"OpenSource"},
    {L"&Detach link", Tool::kTools, L"DetachLink"},     {L"&Edit data extraction...", Tool::kTools, L"Extraction"}};
// The position in this array ties everything together: button i has the control id i + 1 and opens
// menus[i]. The spans only refer to the arrays above.
constexpr struct {
  const wchar_t* caption;
  std::span<const Tool> tools;
} menus[] = {{L"Rows", rowTools},      {L"Columns", columnTools}, {L"Merge", mergeTools},   {L"Align", alignTools},
             {L"Format", formatTools}, {L"Lock", lockTools},      {L"Insert", insertTools}, {L"Link", linkTools}};

// The bar is 24 + 2 * 3 = 30 pixels high.
constexpr int margin = 3, buttonHeight = 24, barHeight = buttonHeight + 2 * margin;

// The order of the input matters, because the command takes it as answers to its successive
// questions: first the cell or cells, then the words of the tool.
void run(const Tool& tool, OdDbObjectId id, const CellRange& cells) {
  const auto clickOn = [&](int row, int column) {
    // Corners 0 and 3 are diagonally opposite, so the point halfway between them is the center of
    // the cell: (0, 0) and (10, 4) give (5, 2). The command expects points in user coordinates,
    // but the table gives world coordinates.
    OdGePoint3dArray corners;
    if (open<OdDbTable>(id)->getCellExtents(row, column, corners) == eOk)
      session().input.click(kvdbWcs2Ucs(corners[0] + (corners[3] - corners[0]) / 2));
  };
  startCommand(tool.command == Tool::kEdit ? L"EDITTABLECELLL\n" : L"TABLETOOLS\n");
  clickOn(cells.top, cells.left);
  if (tool.command == Tool::kTools) {
    clickOn(cells.bottom, cells.right);
    return session().input.type(tool.answers + OdString(L"\n"));
  }
  // Rows count from 0 here but from 1 in the address, so top 2 and bottom 4 are typed as rows 3
  // and 5. The click above only picks the table and a first cell; the address gives the whole
  // range. _Quit leaves the command after this one operation.
  session().input.type(formatText(L"%s%d:%s%d %s _Quit\n", columnLetters(cells.left), cells.top + 1,
                                  columnLetters(cells.right), cells.bottom + 1, tool.answers));
}

}  // namespace

CellBar::CellBar() {
  Create(L"CellBar", L"", WS_CHILD, {}, drawingView(), 0);
  window()->isPlain = false;
  int x = margin;
  for (int i = 0; i < int(std::size(menus)); ++i) {
    const OdString caption = translatedCaption(menus[i].caption) + L" \u25BE";
    // The width follows the translated caption, with 16 pixels left for the space around it.
    const int width = textExtent(GetFont(), caption).cx + 16;
    auto& button = buttons_.emplace_back(std::make_unique<CButton>());
    button->Create(L"Button", caption, WS_CHILD | WS_VISIBLE, {x, margin, x + width, margin + buttonHeight}, this,
                   i + 1);
    on(BN_CLICKED, i + 1, [this, i] { offer(i); });
    x += width;
  }
  // The final width is only known now, as x has passed the last button.
  MoveWindow({0, 0, x + margin, barHeight});
}

// Can be called repeatedly while the bar is visible. It remembers the cells for a later menu
// choice and moves the window only if its place has changed.
void CellBar::show(OdDbObjectId table, const CellRange& cells, const CRect& place) {
  table_ = table;
  cells_ = cells;
  const int top = topOfBarBeside(place, barHeight), width = GetClientRect().Width();
  // Keeps the bar inside the drawing view: with a view of 1000 and a bar of 400 pixels, a cell at
  // 800 puts the bar at 600. If the view is narrower than the bar, the inner max() gives 0, since
  // std::clamp needs an upper limit that isn't below the lower one.
  const int left = std::clamp(place.left, 0, std::max(drawingView()->GetClientRect().right - width, 0));
  if (const CRect frame{left, top, left + width, top + barHeight}; frame != window()->frame) MoveWindow(frame);
  if (!IsWindowVisible()) ShowWindow(SW_SHOW);
}

void CellBar::offer(int index) {
  CMenu menu;
  const std::span<const Tool> tools = menus[index].tools;
  // Entries count from 1, because the menu returns 0 if the user closes it without a choice. The
  // third entry is number 3 and runs tools[2].
  for (size_t i = 0; i < tools.size(); ++i) menu.AppendMenu(int(i) + 1, tools[i].caption);
  const CRect button = buttons_[size_t(index)]->GetWindowRect();
  const int chosen = menu.TrackPopupMenu({button.left, button.bottom}, nullptr);
  // Before the command starts, so that the user can type answers to questions that the tool leaves
  // open. It also happens without a choice.
  commandLineWindow()->SetFocus();
  if (chosen) run(tools[size_t(chosen) - 1], table_, cells_);
}

void CellBar::OnPaint() {
  CPaintDC dc(*this);
  dc.FillSolidRect(GetClientRect(), GetSysColor(COLOR_BTNFACE));
  // Drawn after the background, which would cover it.
  dc.FrameRect(GetClientRect(), CBrush{GetSysColor(COLOR_FRAME)});
}
