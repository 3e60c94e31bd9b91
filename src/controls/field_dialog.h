// The dialog to insert or edit a field: its type, object and format.
#pragma once
#include <functional>

class CWnd;
struct FieldResult;
struct FieldText;

// Creates a field, or edits the given one. Returns false if cancelled. inCell evaluates formulas that refer to other
// table cells.
bool askField(CWnd* parent, FieldText& field, std::function<FieldResult(const FieldText&)> inCell = {});
