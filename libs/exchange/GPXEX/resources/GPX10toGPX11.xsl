<?xml version="1.0" encoding="UTF-8"?>
<!-- GPX 1.0 as GPX 1.1, as far as the reader uses it: waypoints, routes and tracks. The address of
     a record becomes its link, and elements of other namespaces move into "extensions". -->
<xsl:stylesheet version="1.0"
                xmlns:xsl="http://www.w3.org/1999/XSL/Transform"
                xmlns:old="http://www.topografix.com/GPX/1/0"
                xmlns="http://www.topografix.com/GPX/1/1"
                exclude-result-prefixes="old">

  <xsl:output method="xml" encoding="UTF-8"/>

  <xsl:template match="/old:gpx" priority="1">
    <gpx version="1.1" creator="{@creator}">
      <xsl:apply-templates select="old:wpt"/>
      <xsl:apply-templates select="old:rte"/>
      <xsl:apply-templates select="old:trk"/>
    </gpx>
  </xsl:template>

  <xsl:template match="old:wpt | old:rtept | old:trkpt">
    <xsl:element name="{local-name()}">
      <xsl:copy-of select="@lat | @lon"/>
      <xsl:apply-templates select="old:ele"/>
      <xsl:apply-templates select="old:time"/>
      <xsl:call-template name="texts"/>
      <xsl:apply-templates select="old:sym"/>
      <xsl:apply-templates select="old:type"/>
      <xsl:call-template name="extensions"/>
    </xsl:element>
  </xsl:template>

  <xsl:template match="old:rte | old:trk">
    <xsl:element name="{local-name()}">
      <xsl:call-template name="texts"/>
      <xsl:call-template name="extensions"/>
      <!-- Points in the wrong place come along, so that validation refuses the file. -->
      <xsl:apply-templates select="old:trkseg | old:wpt | old:rtept | old:trkpt"/>
    </xsl:element>
  </xsl:template>

  <xsl:template match="old:trkseg">
    <trkseg>
      <xsl:apply-templates select="old:wpt | old:rtept | old:trkpt"/>
    </trkseg>
  </xsl:template>

  <xsl:template match="old:url">
    <link href="{normalize-space()}"/>
  </xsl:template>

  <!-- A plain value, which both versions name alike. -->
  <xsl:template match="old:*">
    <xsl:element name="{local-name()}">
      <xsl:value-of select="."/>
    </xsl:element>
  </xsl:template>

  <xsl:template name="texts">
    <xsl:apply-templates select="old:name"/>
    <xsl:apply-templates select="old:cmt"/>
    <xsl:apply-templates select="old:desc"/>
    <xsl:apply-templates select="old:url"/>
  </xsl:template>

  <!-- Version 1.0 has no "extensions", but some programs write one all the same. -->
  <xsl:template name="extensions">
    <xsl:variable name="foreign"
                  select="(* | old:extensions/*)[not(self::old:*) and namespace-uri() != '']"/>
    <xsl:if test="$foreign">
      <extensions>
        <xsl:copy-of select="$foreign"/>
      </extensions>
    </xsl:if>
  </xsl:template>

</xsl:stylesheet>
