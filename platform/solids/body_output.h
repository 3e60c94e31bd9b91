// The records of a body, as text or in the binary form that files have since 2013.
#pragma once
#include <string>

#include "geometry/point.h"

class BodyOutput {
 public:
  explicit BodyOutput(bool binary);

  void begin(const char* type, int attribute = -1);  // a record, with the references that all have
  void beginAttribute(const char* type);             // then come the next, the previous and the owner
  void end();
  void reference(int record);  // -1: none
  void number(double value);
  void whole(int value);
  void useCount();  // only the binary form has it
  void place(const OdGePoint3d& point) { triple(point.asVector(), 0x13); }
  void direction(const OdGeVector3d& vector) { triple(vector, 0x14); }
  void flag(const char* word, bool set = false);  // "forward" is not set, "reversed" is
  void unbounded(int ends);                       // ends of an interval that lie nowhere
  void text(std::string_view text);
  void word(const char* word);  // the name of a form
  void choice(const char* word, int number);
  void beginForm(), endForm();
  void endLine();  // in text

  std::string finish();

 private:
  void triple(const OdGeVector3d& value, char mark);
  template <class T>
  void raw(char mark, T value) {
    out_ += mark;
    out_.append(reinterpret_cast<const char*>(&value), sizeof value);
  }
  void shortText(char mark, std::string_view text);

  std::string out_;
  bool binary_;
};

// The words of all records, of binary ones as text has them, with flags as 0 and 1. References count from the first
// record.
bool readBodyRecords(std::string_view data, int& version, std::vector<std::vector<std::string>>& records);
bool isBinaryBody(std::string_view data);
bool readBinaryBody(std::string_view data, int& version, std::vector<std::vector<std::string>>& records);
