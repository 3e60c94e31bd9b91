// Entities of a drawing put elsewhere, whatever their class can do.
#pragma once

class OdDbEntity;
class OdGeMatrix3d;

// Also unevenly: what can't hold the result gives way to an entity of another class, and what only another program
// could change lies there in a block. Its id stays, but the entity may be gone.
bool placeBy(OdDbEntity& entity, const OdGeMatrix3d& way);
