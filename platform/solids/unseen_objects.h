#pragma once
class OdDbDatabase;

// Those whose shape can't be read stay in the drawing and in its files, but nobody would miss them.
void tellUnseenObjects(const OdDbDatabase& drawing);
