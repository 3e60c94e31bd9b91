// Named objects without a table of their own. Keys ignore case; where users give them (`isLikeTable`), those that look
// alike are one, and each stays as it was written.
// Entries come in the order of their keys.
#pragma once
#include "database/object.h"

struct DictionaryEntries;

// The dictionary is owner and persistent reactor of each entry.
class OdDbDictionary : public OdDbObject {
  ODRX_CLASS(OdDbDictionary, OdDbObject)
 public:
  OdDbDictionary();
  OdDbDictionary(const OdDbDictionary&);             // a copy has no entries
  OdDbDictionary& operator=(const OdDbDictionary&);  // the entries stay
  ~OdDbDictionary() override;

  OdDbObjectId getAt(std::wstring_view name) const;                        // null when there is none
  virtual OdResult getAt(std::wstring_view name, OdDbObjectId& id) const;  // eKeyNotFound
  template <class T>
  Opened<T> getAt(std::wstring_view name, OdDb::OpenMode mode) const {
    OdDbObjectId id;
    getAt(name, id);
    return open<T>(id, mode);
  }
  bool has(std::wstring_view name) const { return !getAt(name).isNull(); }
  bool has(OdDbObjectId id) const { return !nameAt(id).empty(); }
  OdString nameAt(OdDbObjectId id) const;  // empty when absent
  int numEntries() const;

  // Takes an object in; it stays open for write until the result goes. An entry of that name is replaced and erased.
  // "*" and "*A" make a unique name "*A1" … On failure the object stays the caller's.
  template <class T>
  Opened<T> setAt(const OdString& name, std::unique_ptr<T>&& object, OdDbHandle handle = {}) {
    std::unique_ptr<OdDbObject> plain = std::move(object);
    Opened<T> opened(setObjectAt(name, plain, handle));
    object.reset(static_cast<T*>(plain.release()));
    return opened;
  }
  // The entry leaves; the object is not erased.
  OdResult remove(std::wstring_view name);
  OdResult remove(OdDbObjectId id);
  // The entry leaves, and its object is erased unless it belongs elsewhere: files may name a text or a block here.
  OdResult eraseAt(std::wstring_view name);
  OdResult setName(std::wstring_view oldName, const OdString& newName);  // eDuplicateKey when taken
  void tellApart();  // of several that look alike in a file all but one get other names
  OdResult takeOver(OdDbObjectId entry, const OdString& name);  // from the dictionary that has it; the same

  // for (auto& [name, id] : dictionary->entries()): a copy, the dictionary may change on the way.
  struct Entry {
    OdString name;
    OdDbObjectId id;
  };
  std::vector<Entry> entries() const;

  // Hard: the entries are cloned with their owner.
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

// A missing name gives the default entry.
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

// An object without data: its name in the dictionary is all (plot styles).
class OdDbPlaceHolder : public OdDbObject {
  ODRX_CLASS(OdDbPlaceHolder, OdDbObject)
};

// One value of a setting that has no place in the header.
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

// A list of typed values.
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
