/*
 * Checks matrix arithmetic, storage as bytes and in a file, and plane transforms against results
 * worked out by hand. Each line of the text form is a column, so three lines of two numbers make
 * two rows and three columns.
 */
#include "geometry/general_matrix.h"

#include <gtest/gtest.h>

#include "core/path.h"

static CPrintDriverMatrix matrix(const wchar_t* columns) { return CPrintDriverMatrix::fromText(columns); }

TEST(GeneralMatrix, Calculates) {
  const CPrintDriverMatrix a = matrix(L"1,3\n2,4\n"), wide = matrix(L"1,2\n3,4\n5,6\n");
  EXPECT_EQ(a * a, matrix(L"7,15\n10,22\n"));
  EXPECT_EQ(a.determinant(), -2);
  EXPECT_NEAR((a * a.inverse() - CPrintDriverMatrix::identity(2)).maximum(), 0, 1e-12);
  // The first pivot is 0, so elimination works only after an exchange.
  EXPECT_EQ(matrix(L"0,2\n4,0\n").inverse(), matrix(L"0,0.25\n0.5,0\n")) << "rows are exchanged";
  // A matrix that has no inverse gives zeros instead of throwing.
  EXPECT_EQ(CPrintDriverMatrix(3, 3).inverse(), CPrintDriverMatrix(3, 3));
  EXPECT_EQ(wide.transpose().row(1), wide.column(1));
  EXPECT_EQ(a.below(a).rows(), 4);
  EXPECT_EQ(wide.normalized(0, 10).column(2), (std::vector<double>{8, 10}));
  EXPECT_THROW(wide * wide, const wchar_t*);
  EXPECT_THROW(wide.subMatrix(1, 1, 2, 2), const wchar_t*);
}

TEST(GeneralMatrix, IsKeptInFiles) {
  const CPrintDriverMatrix wide = matrix(L"1,2\n3,4\n5,6\n");
  const std::string bytes = wide.serialized();
  EXPECT_EQ(bytes.size(), 20 + 6 * sizeof(double));
  EXPECT_EQ(CPrintDriverMatrix::fromSerialized(bytes), wide);
  // 40 bytes end in the middle of the third number, after 20 bytes of header.
  EXPECT_THROW(CPrintDriverMatrix::fromSerialized(bytes.substr(0, 40)), const wchar_t*);
  const OdString file = makeTemporaryFile(L"matrix");
  EXPECT_TRUE(wide.save(file));
  EXPECT_EQ(CPrintDriverMatrix::load(file), wide);
  removeFile(file);
  EXPECT_EQ(CPrintDriverMatrix::load(file), CPrintDriverMatrix());
}

TEST(GeneralMatrix, TransformsPointsOfThePlane) {
  CUCS33 transform;
  // The steps apply in the order of the calls: 400 shrinks to 10, a quarter turn moves it to y,
  // then x gains 3.
  transform.scale(0.025, 0.025);
  transform.rotate(0, 1);
  transform.translate(3, 0);
  double x = 400, y = 0;
  transform.transformPoint(x, y);
  EXPECT_NEAR(x, 3, 1e-12);
  EXPECT_NEAR(y, 10, 1e-12);
  CUCS33 half;
  half.scale(0.5, 0.5);
  int column = 1, row = 1;
  half.transformPointRounded(column, row);
  // Both 0.5 must round up to 1.
  EXPECT_EQ(column + row, 2);
}
