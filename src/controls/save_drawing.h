// For commands that require a drawing that has been saved.
#pragma once

bool letUserNameDrawing();  // shows the Save As dialog; false if the user cancelled or saving failed
