// Symbol tables (layers, linetypes, text styles …) and the base class of their records. Names are case-insensitive.
#pragma once
#include <map>

#include "database/id_iterator.h"
#include "database/object.h"

struct RecordNames;

class OdDbSymbolTableRecord : public OdDbObject {
  ODRX_DECLARE(OdDbSymbolTableRecord)
 public:
  const OdString& getName() const { return name_; }
  // eDuplicateKey if it is taken. Accepts any characters, since files may contain them; validate user input with
  // isValidSymbolName first.
  OdResult setName(const OdString& name);
  bool isDependent() const;  // belongs to an external reference
  bool isResolved() const;   // that reference is loaded
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdDbSymbolTableRecord() = default;
  void restored() override;
  // The common beginning of a record's data: subclass marker, name 2, flags 70.
  void wrHead(OdDbDxfFiler& filer, std::wstring_view marker, int flags) const;
  void rdName(const OdDbDxfFiler& filer);

 private:
  OdString name_;
};

class OdDbSymbolTable : public OdDbObject {
  ODRX_DECLARE(OdDbSymbolTable)
 public:
  OdDbSymbolTable();
  OdDbSymbolTable(const OdDbSymbolTable&);             // doesn't copy the records
  OdDbSymbolTable& operator=(const OdDbSymbolTable&);  // keeps its own records
  ~OdDbSymbolTable() override;

  OdDbObjectId getAt(std::wstring_view name, bool openErased = false) const;  // null if there is none
  // eKeyNotFound and a null id if there is none.
  OdResult getAt(std::wstring_view name, OdDbObjectId& id, bool openErased = false) const;
  bool has(std::wstring_view name) const { return !getAt(name).isNull(); }
  bool has(OdDbObjectId id) const;  // false for erased records

  // Adds a record. It stays open for write as long as the result exists. Returns eDuplicateKey if the name is taken;
  // empty names are exempt. On failure the caller keeps the record. File readers pass the stored handle.
  template <class T>
  Opened<T> add(std::unique_ptr<T>&& record, OdDbHandle handle = {}) {
    std::unique_ptr<OdDbSymbolTableRecord> plain = std::move(record);
    Opened<T> opened(addRecord(plain, handle));
    record.reset(static_cast<T*>(plain.release()));
    return opened;
  }
  // Iterates in the order of insertion.
  IdIterator newIterator(bool atBeginning = true, bool skipErased = true) const;
  virtual const OdRxClass* recordClass() const = 0;

 protected:
  friend class OdDbSymbolTableRecord;
  virtual OpenedObject addRecord(std::unique_ptr<OdDbSymbolTableRecord>& record, OdDbHandle handle);
  virtual bool allowsSameNames() const { return false; }
  void forgetNames();  // call it when a record's name was changed without setName()

  std::vector<OdDbObjectId> records_;

 private:
  std::unique_ptr<RecordNames> names_;
};

class OdDbBlockTable : public OdDbSymbolTable {
  ODRX_CLASS(OdDbBlockTable, OdDbSymbolTable)
  const OdRxClass* recordClass() const override;

 protected:
  // Replaces "*U" by the next unused name: "*U1" …
  OpenedObject addRecord(std::unique_ptr<OdDbSymbolTableRecord>& record, OdDbHandle handle) override;

 private:
  std::map<wchar_t, int> lastNumbers_;  // last number of anonymous blocks, by letter
};

// By default, iteration skips hidden layers like "*ADSK_SYSTEM_LIGHTS".
class OdDbLayerTable : public OdDbSymbolTable {
  ODRX_CLASS(OdDbLayerTable, OdDbSymbolTable)
  const OdRxClass* recordClass() const override;
  IdIterator newIterator(bool atBeginning = true, bool skipErased = true, bool skipHidden = true) const;

 protected:
  // Inserts layer "0" at the beginning.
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

// A configuration of tiled viewports consists of all records with the same name; "*Active" is the current one.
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

// Registers an application, so that objects can have extended data for it.
void registerApplication(OdDbDatabase* database, const OdString& name);
