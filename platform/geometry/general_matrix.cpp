/*
 * Implements a matrix of any size and, on top of it, a 3 × 3 transformation of plane points.
 * Values are stored column after column, and the code relies on this: a column is one contiguous
 * run, joining side by side is an append, and work by rows goes through transpose(). Most
 * operations build a new matrix with filled(), so the operands stay intact. Sizes that don't fit
 * throw a message.
 */
#include "geometry/general_matrix.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "core/text_file.h"

static void require(bool condition, const wchar_t* message) {
  // Throws the pointer itself, so handlers must catch const wchar_t*, and the text must outlive
  // the throw, as literals do.
  if (!condition) throw message;
}

CPrintDriverMatrix::CPrintDriverMatrix(int rows, int columns)
    : rows_(rows), columns_(columns), values_(size_t(rows) * size_t(columns)) {}

CPrintDriverMatrix CPrintDriverMatrix::filled(int rows, int columns, const std::function<double(int, int)>& value) {
  CPrintDriverMatrix result(rows, columns);
  // Runs in storage order, calling value() once per element.
  for (int column = 0; column < columns; ++column) {
    for (int row = 0; row < rows; ++row) result.setAt(row, column, value(row, column));
  }
  return result;
}

CPrintDriverMatrix CPrintDriverMatrix::identity(int size) {
  // The comparison turns into 1 on the diagonal and 0 elsewhere.
  return filled(size, size, [](int row, int column) { return row == column; });
}

// A row is scattered through the storage, so this copies the whole matrix to get it; costly inside
// a loop.
std::vector<double> CPrintDriverMatrix::row(int row) const { return transpose().column(row); }

std::vector<double> CPrintDriverMatrix::column(int column) const {
  const auto first = values_.begin() + ptrdiff_t(place(0, column));
  return {first, first + rows_};
}

// Arithmetic ----------------------------------------------------------------------------------------------------------

CPrintDriverMatrix CPrintDriverMatrix::operator+(const CPrintDriverMatrix& other) const {
  require(rows_ == other.rows_ && columns_ == other.columns_, L"Invalid operation");
  return filled(rows_, columns_, [&](int row, int column) { return at(row, column) + other.at(row, column); });
}

CPrintDriverMatrix CPrintDriverMatrix::operator*(const CPrintDriverMatrix& other) const {
  require(columns_ == other.rows_, L"Matrices do not have common size");
  // Each element is a row of this matrix times a column of the other: 2 × 3 times 3 × 4 gives 2 ×
  // 4.
  return filled(rows_, other.columns_, [&](int row, int column) {
    double sum = 0;
    for (int i = 0; i < columns_; ++i) sum += at(row, i) * other.at(i, column);
    return sum;
  });
}

CPrintDriverMatrix CPrintDriverMatrix::operator*(double factor) const {
  return filled(rows_, columns_, [&](int row, int column) { return at(row, column) * factor; });
}

CPrintDriverMatrix CPrintDriverMatrix::transpose() const {
  return filled(columns_, rows_, [&](int row, int column) { return at(column, row); });
}

int CPrintDriverMatrix::pivotOf(int column) const {
  // Looks only from the diagonal down, as the rows above are already finished. The largest value
  // keeps rounding errors small; on a tie the upper row stays.
  int pivot = column;
  for (int row = column + 1; row < rows_; ++row) {
    if (std::abs(at(row, column)) > std::abs(at(pivot, column))) pivot = row;
  }
  return pivot;
}

void CPrintDriverMatrix::exchangeRows(int a, int b) {
  for (int column = 0; column < columns_; ++column) std::swap(values_[place(a, column)], values_[place(b, column)]);
}

void CPrintDriverMatrix::subtractRow(int from, int row, double factor) {
  // Both rows may be the same one: it is then scaled by 1 - factor, which inverse() uses.
  for (int column = 0; column < columns_; ++column) values_[place(from, column)] -= factor * at(row, column);
}

CPrintDriverMatrix CPrintDriverMatrix::inverse() const {
  require(rows_ == columns_, L"Matrix must be square.");
  constexpr double leastPivot = 1e-4;
  // Gauss-Jordan elimination: every row operation acts on both halves, so what turns the left half
  // into the identity turns the right half into the inverse.
  CPrintDriverMatrix work = beside(identity(rows_));  // becomes the identity beside the inverse
  for (int i = 0; i < rows_; ++i) {
    work.exchangeRows(i, work.pivotOf(i));
    const double pivot = work.at(i, i);
    // Such a matrix counts as singular: it is returned as it was, not inverted, and nothing is
    // thrown.
    if (std::abs(pivot) < leastPivot) return *this;
    // Divides the row by its pivot. With pivot 4 the factor is 0.75, and 4 - 0.75 · 4 = 1.
    work.subtractRow(i, i, 1 - 1 / pivot);
    for (int row = 0; row < rows_; ++row) {
      // Row i now has 1 on the diagonal, so the element itself is the right factor. It is passed
      // by value and stays fixed while the row changes.
      if (row != i) work.subtractRow(row, i, work.at(row, i));
    }
  }
  return work.subMatrix(0, rows_, rows_, rows_);
}

CPrintDriverMatrix CPrintDriverMatrix::minorOf(int row, int column) const {
  // Indices from the removed row or column on move up by one: without row 1, the rows 0, 1, 2 read
  // 0, 2, 3.
  return filled(rows_ - 1, columns_ - 1, [&](int r, int c) { return at(r + (r >= row), c + (c >= column)); });
}

double CPrintDriverMatrix::cofactor(int row, int column) const {
  // The signs alternate like a chessboard, with plus at the upper left.
  return ((row + column) % 2 ? -1 : 1) * minorOf(row, column).determinant();
}

double CPrintDriverMatrix::determinant() const {
  require(rows_ == columns_, L"Matrix must be square.");
  CPrintDriverMatrix work = *this;
  // Elimination leaves a triangle whose determinant is the product of the pivots, and each
  // exchange of rows flips the sign. For rows (0, 2) and (3, 4) that is -1 · 3 · 2 = -6.
  double product = 1;
  for (int i = 0; i < rows_; ++i) {
    const int pivot = work.pivotOf(i);
    // The largest candidate is zero, so the whole rest of the column is, and the division below
    // would fail.
    if (work.at(pivot, i) == 0) return 0;
    if (pivot != i) product = -product;
    work.exchangeRows(i, pivot);
    product *= work.at(i, i);
    for (int row = i + 1; row < rows_; ++row) work.subtractRow(row, i, work.at(row, i) / work.at(i, i));
  }
  return product;
}

// Parts ---------------------------------------------------------------------------------------------------------------

CPrintDriverMatrix CPrintDriverMatrix::subMatrix(int row, int column, int rows, int columns) const {
  const bool isInside =
      std::min({row, column, rows, columns}) >= 0 && row + rows <= rows_ && column + columns <= columns_;
  require(isInside, L"Sub matrix is not contained in source");
  return filled(rows, columns, [&](int r, int c) { return at(row + r, column + c); });
}

void CPrintDriverMatrix::copyFrom(const CPrintDriverMatrix& other) {
  require(other.rows_ <= rows_ && other.columns_ <= columns_, L"Invalid operation");
  // Overwrites the upper left corner; values outside the other matrix's size stay.
  for (int row = 0; row < other.rows_; ++row) {
    for (int column = 0; column < other.columns_; ++column) setAt(row, column, other.at(row, column));
  }
}

CPrintDriverMatrix CPrintDriverMatrix::diagonal() const {
  require(rows_ == columns_, L"Can only extract diagonal from square matrix");
  return filled(rows_, 1, [&](int row, int) { return at(row, row); });
}

CPrintDriverMatrix CPrintDriverMatrix::below(const CPrintDriverMatrix& other) const {
  // Puts the other matrix under this one. Different column counts fail in beside(), whose check
  // sees them as rows.
  return transpose().beside(other.transpose()).transpose();
}

CPrintDriverMatrix CPrintDriverMatrix::beside(const CPrintDriverMatrix& other) const {
  require(rows_ == other.rows_, L"Cannot concatenate matrices, not same size");
  CPrintDriverMatrix result = *this;
  result.columns_ += other.columns_;
  // Appending is enough, because the storage runs by columns.
  result.values_.insert(result.values_.end(), other.values_.begin(), other.values_.end());
  return result;
}

CPrintDriverMatrix CPrintDriverMatrix::squareSample() const {
  // Takes evenly spaced rows and columns: 7 × 3 gives size 3 and steps 2 and 1, so rows 0, 2 and 4
  // with all columns.
  const int size = std::max(1, std::min(rows_, columns_)), rowStep = rows_ / size, columnStep = columns_ / size;
  return filled(size, size, [&](int row, int column) { return at(row * rowStep, column * columnStep); });
}

CPrintDriverMatrix CPrintDriverMatrix::normalized(double low, double high) const {
  const double least = minimum(), range = maximum() - least;
  return filled(rows_, columns_, [&](int row, int column) {
    // Maps linearly: with values from 2 to 6 and a target of 0 to 1, 3 becomes 0.25. If all values
    // are equal, each becomes `low`, which avoids dividing by zero.
    return range > 0 ? (at(row, column) - least) / range * (high - low) + low : low;
  });
}

// These need at least one value, as there is no element to point to otherwise.
double CPrintDriverMatrix::minimum() const { return *std::ranges::min_element(values_); }
double CPrintDriverMatrix::maximum() const { return *std::ranges::max_element(values_); }

// Files ---------------------------------------------------------------------------------------------------------------

OdString CPrintDriverMatrix::text() const {
  // Each line holds a column, not a row, and fromText() reads it back that way. %e keeps six
  // decimals, so the round trip isn't exact.
  OdString lines;
  for (int column = 0; column < columns_; ++column) {
    for (int row = 0; row < rows_; ++row) lines += formatText(row ? L",%e" : L"%e", at(row, column));
    lines += L"\r\n";
  }
  return lines;
}

CPrintDriverMatrix CPrintDriverMatrix::fromText(std::wstring_view text) {
  CPrintDriverMatrix result;
  bool isFirst = true;
  for (OdString& line : linesOf(text)) {
    // The first blank line ends the matrix; text after it is ignored.
    if (line.trim().empty()) break;
    std::vector<double> values;
    for (const wchar_t* at = line.c_str(); *at;) {
      wchar_t* end;
      // Where no number starts, wcstod gives 0 and doesn't advance; the search for the comma then
      // skips the rest of the field. A run of commas counts as one, so "1,,2" yields two values.
      values.push_back(std::wcstod(at, &end));
      at = end + std::wcscspn(end, L",");
      at += std::wcsspn(at, L",");
    }
    CPrintDriverMatrix column(int(values.size()));
    column.values_ = values;
    // The first column replaces the empty result, since beside() insists on equal heights. For the
    // same reason lines of different length throw.
    result = std::exchange(isFirst, false) ? column : result.beside(column);
  }
  return result;
}

bool CPrintDriverMatrix::save(const OdString& file) const {
  OdString lines = text();
  lines.replace(L"\r\n", L"\n");
  return writeTextFile(file, lines);
}

CPrintDriverMatrix CPrintDriverMatrix::load(const OdString& file) {
  OdString lines;
  // An unreadable file gives a default matrix instead of throwing.
  return readListFile(file, lines) ? fromText(lines) : CPrintDriverMatrix();
}

static constexpr char mark[] = "taMCCxir";
// The length leaves out the terminating zero of the array.
static constexpr size_t markSize = 8, headSize = markSize + 3 * sizeof(int32_t);

std::string CPrintDriverMatrix::serialized() const {
  const int32_t head[] = {1, rows_, columns_};  // version, size
  // The file order is by rows, so the transposed storage is written. Numbers keep the byte order
  // of the machine.
  const std::vector<double> byRow = transpose().values_;
  return std::string(mark, markSize) + std::string(reinterpret_cast<const char*>(head), sizeof head) +
         std::string(reinterpret_cast<const char*>(byRow.data()), byRow.size() * sizeof(double));
}

CPrintDriverMatrix CPrintDriverMatrix::fromSerialized(const std::string& bytes) {
  int32_t head[3] = {};
  require(bytes.size() >= headSize && bytes.starts_with(mark), L"Bad class");
  std::memcpy(head, bytes.data() + markSize, sizeof head);
  // Whole values after the head; bytes beyond the needed ones are ignored.
  const size_t count = (bytes.size() - headSize) / sizeof(double);
  // Negative sizes are refused before the conversion to size_t would make them huge.
  const bool isWhole = head[1] >= 0 && head[2] >= 0 && size_t(head[1]) * size_t(head[2]) <= count;
  require(isWhole, L"Bad class");
  // Rows and columns are exchanged here, so that the values by row fill the storage by column;
  // transposing restores the shape.
  CPrintDriverMatrix byRow(head[2], head[1]);
  std::memcpy(byRow.values_.data(), bytes.data() + headSize, byRow.values_.size() * sizeof(double));
  return byRow.transpose();
}

// Transformations -----------------------------------------------------------------------------------------------------

void CUCS33::apply(const double (&next)[3][3]) {
  CPrintDriverMatrix operation(3, 3);
  for (int row = 0; row < 3; ++row) {
    for (int column = 0; column < 3; ++column) operation.setAt(row, column, next[row][column]);
  }
  // Points are row vectors, so multiplying on the right makes the new operation act after the
  // earlier ones.
  CPrintDriverMatrix::operator=(*this* operation);
}

void CUCS33::setFrame(int x, int y, int alongX, int alongY) {
  const double length = std::hypot(alongX, alongY);
  // Too short a vector gives no direction, so only the move is applied.
  if (length > 1e-6) {
    // The order matters: moving last keeps x and y from being scaled and turned. For (3, 4) the
    // scale is 5 and the direction (0.6, 0.8).
    scale(length, length);
    rotate(alongX / length, alongY / length);
  }
  translate(x, y);
}

void CUCS33::transformPoint(double& x, double& y) const {
  // The second formula needs the old x, which the first overwrites.
  const double before = x;
  x = before * at(0, 0) + y * at(1, 0) + at(2, 0);
  y = before * at(0, 1) + y * at(1, 1) + at(2, 1);
}

void CUCS33::transformPointRounded(int& x, int& y) const {
  double realX = x, realY = y;
  transformPoint(realX, realY);
  // Halves round up for either sign: 2.5 gives 3 and -2.5 gives -2. A bare conversion to int would
  // cut towards zero.
  x = int(std::floor(realX + 0.5));
  y = int(std::floor(realY + 0.5));
}
