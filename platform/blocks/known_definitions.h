// Objects that come from another drawing find blocks of their names here: these count.
#pragma once

class OdDbDatabase;

// Says which of them look otherwise here. To be called before the objects come.
void tellOtherDefinitions(const OdDbDatabase& source, const OdDbDatabase& drawing);
