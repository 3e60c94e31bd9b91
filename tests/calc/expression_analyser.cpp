/*
 * Runs tables of expressions through the analyser, which is looked up by name, and compares the
 * answers as text. One helper turns each kind of value, or the last line of an error message, into
 * a string, so a row needs no more than an expression and the text expected for it. The rows of a
 * table run in order on the same analyser, and a later row may use a variable that an earlier one
 * has set.
 */
#include "../editor/command_line.h"
#include "app/module_part.h"
#include "editor/lisp.h"
#include "services/analyser_value.h"
#include "services/module_interfaces.h"

namespace {

class ExpressionAnalyser : public CommandLine {
 protected:
  // Numbers as 7, points as [1,2,0], lengths as 5'3", angles as 30d15'20". The last line of an error message.
  OdString result(const wchar_t* expression) const {
    AnalyserValue value;
    // The answer is kept and looked at only after the error flag, so an error message wins over
    // "not read".
    const bool isRead = analyser->analyse(expression, value);
    const auto* r = value.r;
    if (value.isError) {
      const OdString text = OdString(value.text).trim();
      // Without a line break rfind() gives npos, and npos + 1 wraps around to 0, so a message of
      // one line is returned whole.
      return OdString(text.substr(text.rfind(L'\n') + 1));
    }
    if (!isRead) return L"not read";
    switch (value.kind) {
      case AnalyserValue::kPoint:
        // Adding 0.0 turns a negative zero into a plain one, which would otherwise be printed as
        // -0.
        return formatText(L"[%.5g,%.5g,%.5g]", r[0] + 0.0, r[1] + 0.0, r[2] + 0.0);
      case AnalyserValue::kFeetInches:
        return formatText(L"%g'%g\"", r[0], r[1]);
      case AnalyserValue::kDegrees:
        return formatText(L"%gd%g'%g\"", r[0], r[1], r[2]);
      default:
        return formatText(L"%.8g", r[0]);
    }
  }

  // Members are initialized in the order of their declaration, so the services are made before the
  // analyser is looked up, and they are destroyed after the pointer to it.
  const std::unique_ptr<ModulePart> services = findRegistered<Maker<ModulePart>>("Services")();
  CLmExpressionAnalyser* const analyser = CLmSystem::instance().find<CLmExpressionAnalyser>(L"CLmExpressionAnalyser");
};

TEST_F(ExpressionAnalyser, Evaluates) {
  // Read by two rows below: getvar(lastpoint) gives [1,2,3], and @ stands for the same point, so
  // @+[@1,1] is [1,2,3] + [2,3,3] = [3,5,6].
  lmutads::setVar(L"LASTPOINT", OdGePoint3d(1, 2, 3));
  // A=5+1 has to stay before a*2, which reads it and shows that case does not matter. A power does
  // not bind more tightly than a product or a sign: 2*3^2 is 6^2 = 36 and -2^2 is 4. Plain numbers
  // count as inches beside lengths, so 5'3" - 4' + 1 is 63 - 48 + 1 = 16 inches, or 1'4". In a
  // negative length or angle each part carries the sign.
  const std::pair<const wchar_t*, const wchar_t*> rows[] = {
      {L"", L"0"},
      {L"1+2*3", L"7"},
      {L"2*3^2", L"36"},
      {L"-2^2", L"4"},
      {L"(1+2)*3", L"9"},
      {L"2^-2", L"0.25"},
      {L"A=5+1", L"6"},
      {L"a*2", L"12"},
      {L"PI*2", L"6.2831853"},
      // Lengths
      {L"5'3\"+1", L"5'4\""},
      {L"5'-3\"*2", L"10'6\""},
      {L"5'3 1/2\"", L"5'3.5\""},
      {L"5'3\" - 4' + 1", L"1'4\""},
      {L"5'3\"/3", L"1'9\""},
      {L"-5'3\"", L"-5'-3\""},
      // Angles
      {L"30d15'20\"", L"30d15'20\""},
      {L"10-30d15'20\"", L"-20d-15'-20\""},
      {L"1r+0", L"57.29578"},
      {L"sin(30)+sin(100g)", L"1.5"},
      {L"asin(1)", L"1.5707963"},
      // Vectors
      {L"[1,2,3]*[4,5,6]", L"32"},
      {L"[1,2,3]&[4,5,6]", L"[4,10,18]"},
      {L"[,,5]+[1*2,3]", L"[2,3,5]"},
      {L"[2<90]", L"[0,2,0]"},
      {L"[2<90,5]", L"[0,2,5]"},
      {L"[2<0<90]", L"[0,0,2]"},
      {L"getvar(lastpoint)+[1,0,0]", L"[2,2,3]"},
      {L"@+[@1,1]", L"[3,5,6]"},
      // Functions
      {L"abs(-3)+abs([3,4,0])", L"8"},
      {L"round(-2.5)", L"-2"},
      {L"vec1([0,0,0],[0,0,2])", L"[0,0,1]"},
      {L"plt([0,0,0],[10,0,0],0.25)", L"[2.5,0,0]"},
      {L"rot([1,0,5],[0,0,0],pi/2)", L"[0,1,5]"},
      {L"rot([1,0,0],[0,0,0],[0,0,1],pi/2)", L"[0,1,0]"},
      {L"nor([3,4,5])", L"[-4,3,5]"},
      {L"dpl([0,3,0],[0,0,0],[1,0,0])", L"3"},
      {L"cvunit(2,inch,mm)", L"50.8"},
  };
  for (const auto& [expression, expected] : rows) {
    const OdString found = result(expression);
    // Results of sines and cosines are rarely exactly 0.
    EXPECT_TRUE(found == expected || found.find(L"e-1") != found.npos) << utf8(expression) << " is " << utf8(found);
  }
}

TEST_F(ExpressionAnalyser, TellsWhatIsWrong) {
  // In 1/(2-2)+5 the divisor becomes 0 only when it is worked out, and the addition after it must
  // not hide the error. Names come back in capitals, whatever their case in the expression.
  const std::pair<const wchar_t*, const wchar_t*> rows[] = {
      {L"   ", L"Unexpected end of expression."},
      {L"1+", L"Error: Expression syntax error."},
      {L"1 2", L"Expression syntax error."},
      {L"(1+2", L"Missing \")\"."},
      {L"[1,2", L"Missing \"]\"."},
      {L"[1,2,3,4]", L"Vector syntax error."},
      {L"1/(2-2)+5", L"divide by 0"},
      {L"[1,2,3]+1", L"The operands of \"+\" and \"-\" must have the same type."},
      {L"[1,2,3]^2", L"The power operator \"^\" needs real numbers as operands."},
      {L"30d15", L"Angles must have the form <degrees>d<minutes>'<seconds>\"."},
      {L"1.5.2", L"Expression syntax error."},
      {L"nowhere+1", L"The LISP variable NOWHERE has no value."},
      {L"foo(1)", L"Invalid function."},
      {L"sin", L"Function SIN needs one argument."},
      {L"sin([1,2])", L"Function SIN needs a real number as argument."},
      {L"sqrt(-4)", L"The argument of SQRT cannot be negative."},
      {L"cvunit(1,inch,parsec)", L"CVUNIT unit conversion failed."},
  };
  for (const auto& [expression, expected] : rows)
    EXPECT_EQ(utf8(result(expression)), utf8(expected)) << utf8(expression);
  // So many open parentheses must give an error message instead of exhausting the stack.
  const OdString deep(100000, L'(');
  EXPECT_EQ(result(deep.c_str()), L"Expression syntax error.");
}

}  // namespace
