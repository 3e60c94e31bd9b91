// Some threads make objects while another one works on the drawing. Opening an object of the drawing throws there; not
// in the process that saves the user's work when such a thread has crashed.
#pragma once

inline constinit thread_local bool isLoneThread = false;
