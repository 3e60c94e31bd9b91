// The drawing as it is saved while a command waits for an answer: with what the user has finished, drawn and typed, and
// without what the command has only begun. For the child process that writes the file, as the command couldn't go on
// with this drawing.
#pragma once
#include <optional>

#include "database/unrecorded.h"

class KvApDocument;

class FinishedOnly {
 public:
  explicit FinishedOnly(const KvApDocument& document);

 private:
  std::optional<WithoutTemporaryChanges> others_;
};
