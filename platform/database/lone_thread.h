// Some threads make objects while another one works on the drawing. Opening an object of the drawing throws there.
#pragma once

inline constinit thread_local bool isLoneThread = false;
