// Interfaces and functions that the module provides to the host and other modules by name.
#include "services/system.h"

#include "app/module_part.h"

namespace {

struct ServiceRow {
  const wchar_t* name;
  const char* serviceClass;  // registered as a CLmUnknown
};
const ServiceRow services[] = {
    {L"CLmXrefSerivce", "CKvXrefSerivceImpl"},
    {L"IKvEtransmitService", "CKvEtransmitSeviceImp"},
    {L"CLmWmfHandler", "CWmfHandler"},
    {L"CLmTableService", "CLmTableServiceImpl"},
    {L"CLmDeepCloneEntity", "CLmDeepCloneEntityImpl"},
    {L"CLmMirrDrawSerivce", "CKvMirDrawSerivceImpl"},
    {L"key_TcBlockManager", "CLmTcBlockManagerImpl"},
    {L"CLmTextStyle", "CKvTextStyle"},
    {L"CLmEditInteractive", "CKvEditInteractive"},
    {L"CLmDimAssoc", "CKvDimAssoc"},
    {L"CLmExpressionAnalyser", "CKvExpressionAnalyser"},
};

struct FunctionRow {
  const wchar_t* name;
  const char* function;  // registered with REGISTER
};
const FunctionRow functions[] = {
    {L"key_RenamePalettes", "renamePalettes"},
    {L"ATTEDIT_INVOKE", "attEditInvoke"},
    {L"GetEntityNameFun", "getEntityDisplayNameFun"},
    {L"CreateBoundaryFun", "createBoundaryFun"},
};

class Services final : public ModulePart {
 public:
  Services() {
    for (const ServiceRow& row : services) {
      owned_.push_back(findRegistered<Maker<CLmUnknown>>(row.serviceClass)());
      CLmSystem::instance().registerInterface(row.name, owned_.back().get());
    }
    for (const FunctionRow& row : functions) {
      const Registration& found = Registration::find(row.function);
      CLmSystem::instance().setValue(row.name, found.type, found.function);
    }
  }
  ~Services() override {
    for (const FunctionRow& row : functions) CLmSystem::instance().remove(row.name);
    for (const ServiceRow& row : services) CLmSystem::instance().removeInterface(row.name);
  }

 private:
  std::vector<std::unique_ptr<CLmUnknown>> owned_;
};

REGISTER_PART(Services);

}  // namespace
