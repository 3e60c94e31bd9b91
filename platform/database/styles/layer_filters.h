// The tree of layer filters, as shown in the layer manager.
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
  // Fails below a group filter, unless it is a group as well.
  OdResult addNested(std::unique_ptr<OdLyLayerFilter>&& filter);
  OdResult removeNested(OdLyLayerFilter* filter);  // fails for built-in filters
  virtual bool allowDelete() const { return !builtIn_; }
  virtual bool isIdFilter() const { return false; }
  const OdString& filterExpression() const { return expression_; }
  virtual OdResult setFilterExpression(const OdString& expression);  // eInvalidInput if it can't be parsed
  virtual bool filter(OdDbObjectId layer) const;
  std::unique_ptr<OdLyLayerFilter> clone() const;  // including nested filters

 protected:
  friend class OdLyLayerFilterManager;
  friend struct StoredFilters;
  virtual std::unique_ptr<OdLyLayerFilter> cloneOne() const;

  OdString name_, expression_;
  OdLyLayerFilter* parent_ = nullptr;
  std::vector<std::unique_ptr<OdLyLayerFilter>> nested_;
  std::vector<OdResBufList> unknown_;  // nested filters of other programs that can't be read; preserved
  bool builtIn_ = false;
};

// A filter with an explicit list of layers.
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
  // Returns a copy of the tree; `current` points into it.
  OdResult getFilters(std::unique_ptr<OdLyLayerFilter>& root, OdLyLayerFilter*& current) const;
  OdResult setFilters(const OdLyLayerFilter& root, const OdLyLayerFilter* current);

 private:
  OdDbDatabase* database_;
};
OdLyLayerFilterManager odlyGetLayerFilterManager(OdDbDatabase* database);
