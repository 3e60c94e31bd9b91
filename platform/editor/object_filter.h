// Selection filter: tests objects against DXF groups, with comparisons and the nested operators <AND <OR <XOR <NOT.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"

class ObjectFilter {
 public:
  explicit ObjectFilter(const OdResBufList& items);

  // Error in the filter, as reported in ERRNO; 0 if it is valid.
  enum Fault {
    kUnknownOperator = 56,
    kEndWithoutBegin,
    kEndMissing,
    kWrongEnd,
    kEmptyGroup,
    kNotTakesOne,
    kXorTakesTwo,
    kOperatorWithoutValue,
    kWrongOperator,  // comparison not allowed for this type of value
    kValueMissing,
    kUnknownGroup,
    kNestedTooDeeply,
  };
  int fault() const { return fault_; }
  bool isEmpty() const { return root_.parts.empty(); }
  bool accepts(OdDbObjectId id) const;
  bool isForPictures() const { return namesPictures(root_); }  // whether it filters for images or underlays by name

 private:
  enum class Rule { kAnd, kOr, kXor, kNot, kValue };
  struct Node {
    Rule rule = Rule::kAnd;
    std::vector<Node> parts;
    OdResBuf value;
    OdString comparison;   // "=", ">=", …; for points, one per coordinate
    OdString application;  // name of the application, for extended data
  };
  class Subject;

  void read(const OdResBufList& items, size_t& at, Node& node, const wchar_t* end, int depth);
  void readValue(const OdResBufList& items, size_t& at, Node& node);
  void fail(Fault fault) { fault_ = fault_ ? fault_ : fault; }
  static bool namesPictures(const Node& node);
  static bool test(const Node& node, Subject& subject);
  static bool compare(const Node& node, const OdResBuf& found);

  Node root_;
  int fault_ = 0;
};
