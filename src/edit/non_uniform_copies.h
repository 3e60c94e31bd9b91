// As long as it lives, what lies in unequally scaled blocks explodes into objects that can hold their new shape:
// polylines and paragraphs into their parts, all others into whatever the drawing makes of them.
#pragma once

class NonUniformCopies {
 public:
  NonUniformCopies();  // there may be one at a time
  ~NonUniformCopies();
  NonUniformCopies(const NonUniformCopies&) = delete;
};
