#pragma once

#include <string>

#include "GLO/exception.h"

namespace tdb {

class Exception_t : public glo::Exception_t {
public:
    using glo::Exception_t::Exception_t;
};

// The files of a product are missing or damaged.
class BadProductInstallation_t : public Exception_t {
public:
    BadProductInstallation_t(const char* sourceFile, unsigned short line,
                             const std::wstring& productName, const std::wstring& reason,
                             const std::wstring& detail = {})
        : Exception_t(sourceFile, line, reason), mProductName(productName), mDetail(detail) {}

    // The readers of records know neither name nor place; whoever opened the file fills them in.
    const std::wstring& ProductName() const { return mProductName; }
    void ProductName(const std::wstring& name) { mProductName = name; }
    const std::wstring& Detail() const { return mDetail; }  // the product's folder, or empty
    void Detail(const std::wstring& detail) { mDetail = detail; }

private:
    std::wstring mProductName;
    std::wstring mDetail;
};

class NoProductsInstalled_t : public Exception_t {
public:
    NoProductsInstalled_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, std::wstring()) {}
};

class NoProductSelected_t : public Exception_t {
public:
    NoProductSelected_t(const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, std::wstring()) {}
};

}  // namespace tdb
