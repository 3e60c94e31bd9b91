// Fonts that a package brings for its texts. They contain only the letters that its pages use.
#pragma once
#include <functional>

#include "graphics/text_shape.h"
#include "graphics/text_style.h"

class EmbeddedFonts {
 public:
  using Read = std::function<bool(const OdString& file, std::string& bytes)>;
  explicit EmbeddedFonts(Read read) : read_(std::move(read)) {}
  void add(const OdString& name, const OdString& file) { files_.insert({name, {file, nullptr}}); }
  // A font of this name that has all letters of the text; null if there is none.
  std::shared_ptr<const OdFont> find(const OdString& name, bool isBold, bool isItalic, std::wstring_view text);

 private:
  struct File {
    OdString path;
    std::shared_ptr<const OdFont> font;  // null until it is needed, and if it can't be read
    bool isRead = false;
  };
  const Read read_;
  std::multimap<OdString, File, LessNoCase> files_;
};

std::shared_ptr<const OdFont> fontOfBytes(std::string bytes);  // null if it isn't an outline font
// A text in such a font, without shaping: only `letters` and `end` are set.
TextShape embeddedText(const std::shared_ptr<const OdFont>& font, const OdGiTextStyle& style, std::wstring_view text);
