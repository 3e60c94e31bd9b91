// The command -INSERT: inserts a block, or a drawing file as a block, by name.
#pragma once
#include "app/command.h"
#include "database/id.h"

class CKvSubInsertCmd : public RxCommand {
 public:
  // For the annotation of a leader: accepts only blocks that match the leader's style in being annotative. RTREJ: ask
  // for another one.
  HostStatus insertAnnotation(bool isAnnotative);
  int execute() override;

 protected:
  virtual HostStatus insertBlockById(OdDbObjectId block, bool explode);
  virtual bool asksToRedefine() const { return true; }

 private:
  HostStatus insertAnswer(OdString answer);
  HostStatus browseInsertDrawingFile();
  HostStatus insertBlockByName(const OdString& name, const OdString& answer, bool explode);
  HostStatus insertNamedFile(const OdString& name, OdString file, bool mayAsk);
  HostStatus insertFile(const OdString& path, const OdString& name, bool explode);

  enum Annotation { kAnyBlock, kPlainBlocks, kAnnotativeBlocks };
  Annotation wanted_ = kAnyBlock;
};
