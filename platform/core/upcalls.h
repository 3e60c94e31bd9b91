// Functions of later folders that the core needs. It can't include their headers.
#pragma once

// Whether the current layout's paper is measured in millimetres; false in model space. Defined in editor.
bool isLayoutInMillimetres();
