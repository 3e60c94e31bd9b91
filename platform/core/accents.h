#pragma once

wchar_t withoutAccent(wchar_t c);  // é becomes e
