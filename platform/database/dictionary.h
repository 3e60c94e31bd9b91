// Dictionaries map names to objects that have no symbol table of their own. Keys are case-insensitive. In dictionaries
// with names from users (`isLikeTable`), keys that only look alike count as equal, and the original spelling is
// preserved. Entries are sorted by key.
#pragma once
#include "database/object.h"

struct DictionaryEntries;

// The dictionary is the owner and a persistent reactor of its entries.
class OdDbDictionary : public OdDbObject {
  ODRX_CLASS(OdDbDictionary, OdDbObject)
 public:
  OdDbDictionary();
  OdDbDictionary(const OdDbDictionary&);             // doesn't copy the entries
  OdDbDictionary& operator=(const OdDbDictionary&);  // keeps its own entries
  ~OdDbDictionary() override;

  OdDbObjectId getAt(std::wstring_view name) const;                        // null if there is none
  virtual OdResult getAt(std::wstring_view name, OdDbObjectId& id) const;  // eKeyNotFound if there is none
  template <class T>
  Opened<T> getAt(std::wstring_view name, OdDb::OpenMode mode) const {
    OdDbObjectId id;
    getAt(name, id);
    return open<T>(id, mode);
  }
  bool has(std::wstring_view name) const { return !getAt(name).isNull(); }
  bool has(OdDbObjectId id) const { return !nameAt(id).empty(); }
  OdString nameAt(OdDbObjectId id) const;  // empty if it isn't an entry
  int numEntries() const;

  // Adds an object. It stays open for write as long as the result exists. An existing entry of that name is replaced
  // and erased. For "*" and "*A" a unique name like "*A1" is generated. On failure the caller keeps the object.
  template <class T>
  Opened<T> setAt(const OdString& name, std::unique_ptr<T>&& object, OdDbHandle handle = {}) {
    std::unique_ptr<OdDbObject> plain = std::move(object);
    Opened<T> opened(setObjectAt(name, plain, handle));
    object.reset(static_cast<T*>(plain.release()));
    return opened;
  }
  // Removes the entry without erasing the object.
  OdResult remove(std::wstring_view name);
  OdResult remove(OdDbObjectId id);
  // Removes the entry and erases its object, unless that has another owner: damaged files may
  // list texts or blocks here.
  OdResult eraseAt(std::wstring_view name);
  OdResult setName(std::wstring_view oldName, const OdString& newName);  // eDuplicateKey if it is taken
  void makeKeysUnique();  // renames entries that a file stored under names that look alike, so that all are unique
  // Moves an entry here from the dictionary that owns it; the id stays the same.
  OdResult takeOver(OdDbObjectId entry, const OdString& name);

  // Returns a copy, so that the dictionary may be changed while iterating:
  //   for (auto& [name, id] : dictionary->entries())
  struct Entry {
    OdString name;
    OdDbObjectId id;
  };
  std::vector<Entry> entries() const;

  // As hard owner, the dictionary is cloned with its entries.
  void setTreatElementsAsHard(bool hard);

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  OpenedObject setObjectAt(const OdString& name, std::unique_ptr<OdDbObject>& object, OdDbHandle handle);

  void setEntry(const OdString& name, OdDbObjectId id);

  std::unique_ptr<DictionaryEntries> entries_;
  int lastUnnamed_ = 0;
  bool hard_ = false;
  int mergeStyle_ = 1;
};

// Returns the default entry for unknown names.
class OdDbDictionaryWithDefault : public OdDbDictionary {
  ODRX_CLASS(OdDbDictionaryWithDefault, OdDbDictionary)
 public:
  OdResult getAt(std::wstring_view name, OdDbObjectId& id) const override;
  OdDbObjectId defaultId() const { return default_; }
  void setDefaultId(OdDbObjectId id);
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  OdDbObjectId default_;
};

// An object without data, where only the dictionary entry matters (plot styles).
class OdDbPlaceHolder : public OdDbObject {
  ODRX_CLASS(OdDbPlaceHolder, OdDbObject)
};

// A drawing setting that DXF headers have no variable for, stored as text.
class OdDbDictionaryVar : public OdDbObject {
  ODRX_CLASS(OdDbDictionaryVar, OdDbObject)
 public:
  const OdString& value() const { return value_; }
  void setValue(const OdString& value);
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  template <class Self, class Row>
  static void storedValues(Self& s, const Row& row);
  OdString value_;
};

// A list of typed values, for application data.
class OdDbXrecord : public OdDbObject {
  ODRX_CLASS(OdDbXrecord, OdDbObject)
 public:
  const OdResBufList& rbChain() const { return data_; }
  void setFromRbChain(OdResBufList data);
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 private:
  OdResBufList data_;
  int mergeStyle_ = 1;
};
