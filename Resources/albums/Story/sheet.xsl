<?xml version="1.0" encoding="UTF-8"?>
<!-- A story: one large picture after the other, with what is said about it. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
<xsl:import href="page.xsl"/>
<xsl:param name="ThumbnailPageStartItem"/>
<xsl:variable name="sheet" select="/Doc/ThumbnailPages/Page[number($ThumbnailPageStartItem)]"/>
<xsl:variable name="prefix" select="$sheet/ThumbnailPagePathPrefix"/>

<xsl:template match="/">
  <html lang="{$words/Language}">
    <xsl:call-template name="head"/>
    <body class="story">
      <xsl:call-template name="header"/>
      <main>
        <xsl:for-each select="$sheet/Row">
          <figure id="p{CurrentImagePageNumber}">
            <xsl:if test="position() = 1"><xsl:attribute name="data-picture"><xsl:value-of select="CurrentImagePageNumber"/></xsl:attribute></xsl:if>
            <a href="{$prefix}{ImagePagePath}" style="--w:{ImageWidth};--h:{ImageHeight}">
              <img src="{$prefix}{ImagePath}" width="{ImageWidth}" height="{ImageHeight}" alt="{Title}">
                <xsl:if test="position() &gt; 1"><xsl:attribute name="loading">lazy</xsl:attribute></xsl:if>
              </img>
            </a>
            <xsl:if test="ThumbnailTags/*[not(self::Rating)] or ThumbnailTags/Rating/Iterator">
              <figcaption><xsl:call-template name="tags"><xsl:with-param name="tags" select="ThumbnailTags"/></xsl:call-template></figcaption>
            </xsl:if>
          </figure>
        </xsl:for-each>
      </main>
      <xsl:for-each select="$sheet"><xsl:call-template name="sheet-links"/></xsl:for-each>
      <xsl:call-template name="footer"/>
    </body>
  </html>
</xsl:template>
</xsl:stylesheet>
