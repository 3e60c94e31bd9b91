// Matrix of any size, for other modules, and the transformations of the plane that plotter files use.
//
//   CUCS33 toDrawing;
//   toDrawing.scale(0.025, 0.025);
//   toDrawing.rotate(0, 1);                     // cosine, sine: applied after the scaling
//   toDrawing.transformPoint(x, y);
//
// Invalid operations throw a message as const wchar_t*.
#pragma once
#include <functional>
#include <vector>

#include "core/text.h"

class CPrintDriverMatrix {
 public:
  explicit CPrintDriverMatrix(int rows = 1, int columns = 1);  // zeros
  static CPrintDriverMatrix identity(int size);

  int rows() const { return rows_; }
  int columns() const { return columns_; }
  double at(int row, int column) const { return values_[place(row, column)]; }
  void setAt(int row, int column, double value) { values_[place(row, column)] = value; }
  std::vector<double> row(int row) const;
  std::vector<double> column(int column) const;
  bool operator==(const CPrintDriverMatrix&) const = default;

  CPrintDriverMatrix operator+(const CPrintDriverMatrix& other) const;
  CPrintDriverMatrix operator-(const CPrintDriverMatrix& other) const { return *this + other * -1; }
  CPrintDriverMatrix operator*(const CPrintDriverMatrix& other) const;
  CPrintDriverMatrix operator*(double factor) const;
  CPrintDriverMatrix transpose() const;
  CPrintDriverMatrix inverse() const;                     // the matrix itself if it is singular
  CPrintDriverMatrix minorOf(int row, int column) const;  // without this row and column
  double determinant() const;
  double cofactor(int row, int column) const;

  CPrintDriverMatrix subMatrix(int row, int column, int rows, int columns) const;
  void copyFrom(const CPrintDriverMatrix& other);                   // into the same places; `other` may be smaller
  CPrintDriverMatrix diagonal() const;                              // as a column
  CPrintDriverMatrix below(const CPrintDriverMatrix& other) const;  // with the rows of `other` appended
  CPrintDriverMatrix beside(const CPrintDriverMatrix& other) const;
  CPrintDriverMatrix squareSample() const;
  CPrintDriverMatrix normalized(double low, double high) const;
  double minimum() const;
  double maximum() const;

  // One line for each column: "1.000000e+00,2.000000e+00".
  OdString text() const;
  static CPrintDriverMatrix fromText(std::wstring_view text);
  bool save(const OdString& file) const;
  static CPrintDriverMatrix load(const OdString& file);  // a single 0 if it can't be read
  std::string serialized() const;
  static CPrintDriverMatrix fromSerialized(const std::string& bytes);

 private:
  size_t place(int row, int column) const { return size_t(column) * size_t(rows_) + size_t(row); }
  int pivotOf(int column) const;  // row with the largest value, from the diagonal down
  void exchangeRows(int a, int b);
  void subtractRow(int from, int row, double factor);
  static CPrintDriverMatrix filled(int rows, int columns, const std::function<double(int, int)>& value);

  int rows_, columns_;
  std::vector<double> values_;  // column by column
};

// Transforms points as row vectors (x, y, 1). Each operation is applied after the previous ones.
class CUCS33 : public CPrintDriverMatrix {
 public:
  CUCS33() : CPrintDriverMatrix(identity(3)) {}
  void scale(double x, double y) { apply({{x, 0, 0}, {0, y, 0}, {0, 0, 1}}); }
  void rotate(double cosine, double sine) { apply({{cosine, sine, 0}, {-sine, cosine, 0}, {0, 0, 1}}); }
  void translate(double x, double y) { apply({{1, 0, 0}, {0, 1, 0}, {x, y, 1}}); }
  void setFrame(int x, int y, int alongX, int alongY);  // scales by the length of the direction
  void transformPoint(double& x, double& y) const;
  void transformPointRounded(int& x, int& y) const;

 private:
  void apply(const double (&next)[3][3]);
};
