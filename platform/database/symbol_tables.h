// The tables of named things, and what all their records have in common. Names ignore case.
#pragma once
#include <map>

#include "database/id_iterator.h"
#include "database/object.h"

struct RecordNames;

class OdDbSymbolTableRecord : public OdDbObject {
  ODRX_DECLARE(OdDbSymbolTableRecord)
 public:
  const OdString& getName() const { return name_; }
  // eDuplicateKey when taken. Files bring names of all kinds: what users type is checked by isValidSymbolName before.
  OdResult setName(const OdString& name);
  bool isDependent() const;  // comes from an external reference
  bool isResolved() const;   // that reference is loaded
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdDbSymbolTableRecord() = default;
  void restored() override;
  // The beginning of each record's own class: marker, name 2, flags 70.
  void wrHead(OdDbDxfFiler& filer, std::wstring_view marker, int flags) const;
  void rdName(const OdDbDxfFiler& filer);

 private:
  OdString name_;
};

class OdDbSymbolTable : public OdDbObject {
  ODRX_DECLARE(OdDbSymbolTable)
 public:
  OdDbSymbolTable();
  OdDbSymbolTable(const OdDbSymbolTable&);             // a copy has no records
  OdDbSymbolTable& operator=(const OdDbSymbolTable&);  // the records stay
  ~OdDbSymbolTable() override;

  OdDbObjectId getAt(std::wstring_view name, bool openErased = false) const;                // null when there is none
  OdResult getAt(std::wstring_view name, OdDbObjectId& id, bool openErased = false) const;  // eKeyNotFound, null
  bool has(std::wstring_view name) const { return !getAt(name).isNull(); }
  bool has(OdDbObjectId id) const;  // a live record

  // Takes a record in; it stays open for write until the result goes. eDuplicateKey when the name is taken; then and
  // at any failure the record stays the caller's. Records without a name may be many. A file gives the handles.
  template <class T>
  Opened<T> add(std::unique_ptr<T>&& record, OdDbHandle handle = {}) {
    std::unique_ptr<OdDbSymbolTableRecord> plain = std::move(record);
    Opened<T> opened(addRecord(plain, handle));
    record.reset(static_cast<T*>(plain.release()));
    return opened;
  }
  // In the order of being added.
  IdIterator newIterator(bool atBeginning = true, bool skipErased = true) const;
  virtual const OdRxClass* recordClass() const = 0;

 protected:
  friend class OdDbSymbolTableRecord;
  virtual OpenedObject addRecord(std::unique_ptr<OdDbSymbolTableRecord>& record, OdDbHandle handle);
  virtual bool allowsSameNames() const { return false; }
  void forgetNames();  // a name changed behind the table's back

  std::vector<OdDbObjectId> records_;

 private:
  std::unique_ptr<RecordNames> names_;
};

class OdDbBlockTable : public OdDbSymbolTable {
  ODRX_CLASS(OdDbBlockTable, OdDbSymbolTable)
  const OdRxClass* recordClass() const override;

 protected:
  // "*U" gets the next free number: "*U1" …
  OpenedObject addRecord(std::unique_ptr<OdDbSymbolTableRecord>& record, OdDbHandle handle) override;

 private:
  std::map<wchar_t, int> lastNumbers_;  // of unnamed blocks, by their letter
};

// Hidden layers ("*ADSK_SYSTEM_LIGHTS") are left out of walks unless the iterator is told otherwise.
class OdDbLayerTable : public OdDbSymbolTable {
  ODRX_CLASS(OdDbLayerTable, OdDbSymbolTable)
  const OdRxClass* recordClass() const override;
  IdIterator newIterator(bool atBeginning = true, bool skipErased = true, bool skipHidden = true) const;

 protected:
  // Layer "0" always comes first.
  OpenedObject addRecord(std::unique_ptr<OdDbSymbolTableRecord>& record, OdDbHandle handle) override;
};

#define SYMBOL_TABLE(Class)                        \
  class Class : public OdDbSymbolTable {           \
    ODRX_CLASS(Class, OdDbSymbolTable)             \
    const OdRxClass* recordClass() const override; \
  };
SYMBOL_TABLE(OdDbLinetypeTable)
SYMBOL_TABLE(OdDbTextStyleTable)
SYMBOL_TABLE(OdDbDimStyleTable)
SYMBOL_TABLE(OdDbUCSTable)
SYMBOL_TABLE(OdDbViewTable)
SYMBOL_TABLE(OdDbRegAppTable)
#undef SYMBOL_TABLE

// A configuration of tiled viewports is all records of one name; "*Active" is what is on the screen.
class OdDbViewportTable : public OdDbSymbolTable {
  ODRX_CLASS(OdDbViewportTable, OdDbSymbolTable)
  const OdRxClass* recordClass() const override;
  OdDbObjectId getActiveViewportId() const;

 protected:
  bool allowsSameNames() const override { return true; }
};

class OdDbRegAppTableRecord : public OdDbSymbolTableRecord {
  ODRX_CLASS(OdDbRegAppTableRecord, OdDbSymbolTableRecord)
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
};

// Extended data belongs to a registered application.
void registerApplication(OdDbDatabase* database, const OdString& name);
