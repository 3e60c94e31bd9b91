// The tree of layer filters.
#pragma once
#include <memory>

#include "core/resbuf.h"
#include "core/text.h"
#include "database/id.h"

class OdLyLayerFilter {
 public:
  virtual ~OdLyLayerFilter() = default;
  const OdString& name() const { return name_; }
  OdResult setName(const OdString& name);
  OdLyLayerFilter* parent() const { return parent_; }
  const std::vector<std::unique_ptr<OdLyLayerFilter>>& getNestedFilters() const { return nested_; }
  OdResult addNested(std::unique_ptr<OdLyLayerFilter>&& filter);  // refused below a group, except for groups
  OdResult removeNested(OdLyLayerFilter* filter);                 // refused for the built-in ones
  virtual bool allowDelete() const { return !builtIn_; }
  virtual bool isIdFilter() const { return false; }
  const OdString& filterExpression() const { return expression_; }
  virtual OdResult setFilterExpression(const OdString& expression);  // eInvalidInput when it can't be read
  virtual bool filter(OdDbObjectId layer) const;
  std::unique_ptr<OdLyLayerFilter> clone() const;  // with everything below it

 protected:
  friend class OdLyLayerFilterManager;
  friend struct StoredFilters;
  virtual std::unique_ptr<OdLyLayerFilter> cloneOne() const;

  OdString name_, expression_;
  OdLyLayerFilter* parent_ = nullptr;
  std::vector<std::unique_ptr<OdLyLayerFilter>> nested_;
  std::vector<OdResBufList> unknown_;  // records of other programs below it
  bool builtIn_ = false;
};

// A filter that lists its layers.
class OdLyLayerGroup : public OdLyLayerFilter {
 public:
  bool isIdFilter() const override { return true; }
  OdResult setFilterExpression(const OdString&) override { return eNotApplicable; }
  OdResult addLayerId(OdDbObjectId id);
  OdResult removeLayerId(OdDbObjectId id);
  const OdDbObjectIdArray& layerIds() const { return layers_; }
  bool filter(OdDbObjectId layer) const override { return layers_.contains(layer); }

 protected:
  std::unique_ptr<OdLyLayerFilter> cloneOne() const override;

 private:
  OdDbObjectIdArray layers_;
};

class OdLyLayerFilterManager {
 public:
  explicit OdLyLayerFilterManager(OdDbDatabase* database) : database_(database) {}
  // A copy of the tree for the caller; current points into it.
  OdResult getFilters(std::unique_ptr<OdLyLayerFilter>& root, OdLyLayerFilter*& current) const;
  OdResult setFilters(const OdLyLayerFilter& root, const OdLyLayerFilter* current);

 private:
  OdDbDatabase* database_;
};
OdLyLayerFilterManager odlyGetLayerFilterManager(OdDbDatabase* database);
