// The lines that SOLDRAW draws have a mark, which their copies have, too: they go when the view is drawn again. What is
// made out of them for another purpose gives it up.
#pragma once

class OdDbEntity;

void markAsDrawn(OdDbEntity& entity);
bool isMarkedAsDrawn(const OdDbEntity& entity);
void forgetDrawnMark(OdDbEntity& entity);
