#pragma once

#include <xercesc/parsers/DOMLSParserImpl.hpp>
#include <xercesc/util/SecurityManager.hpp>
#include <xercesc/validators/DTD/DTDAttDef.hpp>
#include <xercesc/validators/DTD/DTDElementDecl.hpp>
#include <xercesc/validators/DTD/DTDEntityDecl.hpp>

#include "XML/error.h"

// The parser library's parsers, made safe against documents that are written to do harm.
namespace xml {

// Ends entities that grow without end.
class EntityLimit_t : public xercesc::SecurityManager {
public:
    EntityLimit_t() { setEntityExpansionLimit(10'000); }
};

inline constexpr XMLSize_t gcMostAttributes = 1000;  // of one element
inline constexpr int gcDeepest = 200;                // elements within elements

inline void RefuseIf(bool isHostile, const wchar_t* reason) {
    if (isHostile) {
        throw ParseException_t(__FILE__, __LINE__, reason);
    }
}

// Refuses the entities that EntityLimit_t does not count: those of the document type itself, and
// those in the values that it gives to attributes. A few lines with them keep the parser busy for
// ever.
template <typename Parser>
class WithCountedEntities_t : public Parser {
private:
    void entityDecl(const xercesc::DTDEntityDecl& entity, bool isOfDocumentType,
                    bool isIgnored) override {
        RefuseIf(isOfDocumentType, L"Entities within the document type");
        mHasEntities = true;
        Parser::entityDecl(entity, isOfDocumentType, isIgnored);
    }
    void startAttList(const xercesc::DTDElementDecl& element) override {
        RefuseIf(mHasEntities, L"Attributes declared after entities");
        Parser::startAttList(element);
    }
    void resetDocType() override {
        mHasEntities = false;
        Parser::resetDocType();
    }

    bool mHasEntities = false;
};

// Refuses what no document holds. A hostile one must not end the stack of whoever walks through its
// tree, nor take the parser ages: it compares each attribute of an element with all others, and
// working out which rows of elements a document type allows has no limit at all.
class LimitedParser_t : public WithCountedEntities_t<xercesc::DOMLSParserImpl> {
protected:
    int Depth() const { return mDepth; }  // how many elements are open

    void startElement(const xercesc::XMLElementDecl& declaration, unsigned int nameSpace,
                      const XMLCh* prefix, const xercesc::RefVectorOf<xercesc::XMLAttr>& attributes,
                      XMLSize_t attributeCount, bool isEmpty, bool isRoot) override {
        RefuseIf(++mDepth > gcDeepest, L"Too many elements within elements");
        RefuseIf(attributeCount > gcMostAttributes, L"Too many attributes");
        WithCountedEntities_t::startElement(declaration, nameSpace, prefix, attributes,
                                            attributeCount, isEmpty, isRoot);
    }
    void endElement(const xercesc::XMLElementDecl& declaration, unsigned int nameSpace, bool isRoot,
                    const XMLCh* prefix) override {
        --mDepth;
        WithCountedEntities_t::endElement(declaration, nameSpace, isRoot, prefix);
    }

private:
    void elementDecl(const xercesc::DTDElementDecl& declaration, bool isIgnored) override {
        RefuseIf(declaration.getModelType() == xercesc::DTDElementDecl::Children,
                 L"A document type with rows of elements");
        WithCountedEntities_t::elementDecl(declaration, isIgnored);
    }
    void attDef(const xercesc::DTDElementDecl& element, const xercesc::DTDAttDef& attribute,
                bool isIgnored) override {
        RefuseIf(++mDeclaredAttributes > gcMostAttributes, L"Too many attributes");
        WithCountedEntities_t::attDef(element, attribute, isIgnored);
    }

    int mDepth = 0;
    XMLSize_t mDeclaredAttributes = 0;
};

}  // namespace xml
