#include "windows/window_description.h"

#include "windows/dialog_script.h"
#include "windows/shown_text.h"

bool isLabel(const Window& w) { return w.kind == L"Static" && !w.text().empty(); }

static OdString labelText(const Window& w) { return shownText(w.text(), w.style).trimRight(L" :：.…"); }

OdString nameOf(const Window& w) {
  if (!w.name.empty()) return w.name;
  if (w.kind == L"Button" && (w.style & BS_TYPEMASK) == BS_COMMANDLINK)
    return withoutMnemonic(w.text().substr(0, w.text().find(L'\n')));
  if (w.kind == L"Static") return shownText(w.text(), w.style);
  if (w.kind == L"Button") return withoutMnemonic(w.text());
  if (!w.parent) return w.text();
  const auto& all = w.parent->children;
  const auto at = std::find(all.begin(), all.end(), &w);
  if (at == all.begin() || !isLabel(*at[-1])) return {};
  return labelText(*at[-1]);
}

static bool hasInnerParts(const Window& w) {
  return w.kind == L"ComboBox" || w.kind == L"ListView" || w.kind == L"TreeView";
}

static void collect(Window* in, std::vector<Window*>& out) {
  for (Window* child : in->children) {
    out.push_back(child);
    if (!hasInnerParts(*child)) collect(child, out);
  }
}

std::vector<Window*> controlsOf(Window* top) {
  std::vector<Window*> all;
  collect(top, all);
  return all;
}

static OdString kindName(const Window& w) {
  if (w.kind == L"Static") return (w.style & SS_TYPEMASK) <= SS_RIGHT ? L"text" : L"picture";
  if (w.kind == L"ListBox") return L"list";
  if (w.kind == L"ListView") return L"table";
  if (w.kind == L"TreeView") return L"tree";
  if (w.kind == L"Tab") return L"tabs";
  if (w.kind == L"ComboBox") return L"combo";
  if (w.kind == L"Button") {
    const DWORD type = w.style & BS_TYPEMASK;
    return type == BS_GROUPBOX                                                          ? L"group"
           : type == BS_AUTORADIOBUTTON || type == BS_RADIOBUTTON                       ? L"radio"
           : type <= BS_DEFPUSHBUTTON || type == BS_OWNERDRAW || type == BS_COMMANDLINK ? L"button"
                                                                                        : L"check";
  }
  return w.kind.lower();
}

OdString describe(const Window& w) {
  OdString out =
      formatText(L"%7s %-8s", w.id > 0 && w.id != 0xFFFF ? OdString(std::to_wstring(w.id)) : OdString(), kindName(w));
  if (const OdString name = nameOf(w); !name.empty()) out += formatText(L" \"%s\"", name);
  const bool hasText = w.kind == L"Edit" || w.kind == L"RichEdit" || w.kind == L"ComboBox";
  if (hasText) out += formatText(L" = %s", w.text());
  if (const OdString state = w.state(); !state.empty() && w.kind != L"ComboBox") out += formatText(L" %s", state);
  if (!w.isEnabled()) out += L" (disabled)";
  return out;
}

OdString describeWindow(HWND handle) {
  Window* top = Window::of(handle);
  if (!top) return {};
  OdString out = formatText(L"[%s]\n", top->text());
  for (const Window* w : controlsOf(top))
    if (w->isShown() && w->kind != L"Dialog") out += describe(*w) + L"\n";
  for (int i = 0; top->children.empty() && i < top->itemCount(); ++i)
    out += formatText(L"%7d  %s\n", i, withoutMnemonic(top->itemText(i)));
  return out;
}
