// The dialog that makes a field: what it shows, and how.
#pragma once
#include <functional>

class CWnd;
struct FieldResult;
struct FieldText;

// An empty one is made, another changed; false: the user gave up. In a cell formulas refer to others.
bool askField(CWnd* parent, FieldText& field, std::function<FieldResult(const FieldText&)> inCell = {});
