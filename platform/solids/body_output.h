// Writes the records of a body as text or, for files since version 2013, in binary form.
#pragma once
#include <string>

#include "geometry/point.h"

class BodyOutput {
 public:
  explicit BodyOutput(bool binary);

  void begin(const char* type, int attribute = -1);  // starts a record, with the references that all records have
  // The caller then writes the references to the next and previous attribute and to the owner.
  void beginAttribute(const char* type);
  void end();
  void reference(int record);  // -1 for none
  void number(double value);
  void whole(int value);
  void useCount();  // binary form only
  void place(const OdGePoint3d& point) { triple(point.asVector(), 0x13); }
  void direction(const OdGeVector3d& vector) { triple(vector, 0x14); }
  void flag(const char* word, bool set = false);  // writes "forward" if not set, "reversed" if set
  void unbounded(int ends);                       // number of infinite ends of an interval
  void text(std::string_view text);
  void word(const char* word);  // name of a form
  void choice(const char* word, int number);
  void beginForm(), endForm();
  void endLine();  // only in the text form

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

// Splits a body's data into records and words. Binary data gives the same words as text, with flags as 0 and 1.
// References count from the first record.
bool readBodyRecords(std::string_view data, int& version, std::vector<std::vector<std::string>>& records);
bool isBinaryBody(std::string_view data);
bool readBinaryBody(std::string_view data, int& version, std::vector<std::vector<std::string>>& records);
// Replaces the transformation in binary body data. `records`: number of records in the data. `numbers`: the new
// transformation as text. Returns an empty string if the data have an unsupported structure.
std::string withTransform(std::string data, size_t records, const std::string& numbers, bool isTurned);
