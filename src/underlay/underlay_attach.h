// Files shown below the drawing: PDF pages can be attached here, the other kinds are refused.
#pragma once
#include "core/text.h"

// Through the dialog. False when nothing could be attached from this file.
bool attachPdfUnderlay(const OdString& path);
bool attachDgnUnderlay(const OdString& path);

// Protected files ask for their password as long as this lives.
class PasswordQuestions {
 public:
  PasswordQuestions();
  ~PasswordQuestions();
  PasswordQuestions(const PasswordQuestions&) = delete;
};
