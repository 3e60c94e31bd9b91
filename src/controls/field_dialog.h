// The dialog that makes a field: what it shows, and how.
#pragma once

class CWnd;
struct FieldText;

bool askField(CWnd* parent, FieldText& field);  // an empty one is made, another changed; false: the user gave up
