// RAII guard: during its lifetime, exploding non-uniformly scaled blocks creates entities that can represent the
// result. Polylines and multiline text are split into parts; other entities are converted if necessary.
#pragma once

class NonUniformCopies {
 public:
  NonUniformCopies();  // only one at a time
  ~NonUniformCopies();
  NonUniformCopies(const NonUniformCopies&) = delete;
};
