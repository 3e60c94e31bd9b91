// For commands that need a drawing with a file of its own.
#pragma once

bool letUserNameDrawing();  // asks for the name in a dialog and saves there; false: he gave up, or it failed
