<?xml version="1.0" encoding="UTF-8"?>
<!-- One picture, as large as the window allows. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">
<xsl:import href="page.xsl"/>
<xsl:param name="ImagePageStartItem"/>
<xsl:variable name="page" select="/Doc/ImagePages/Page[number($ImagePageStartItem)]"/>
<xsl:variable name="prefix" select="$page/ImagePagePathPrefix"/>

<xsl:template match="/">
  <html lang="{$words/Language}">
    <xsl:call-template name="head"><xsl:with-param name="title" select="$page/Title"/></xsl:call-template>
    <body class="one">
      <xsl:for-each select="$page">
        <xsl:call-template name="picture-bar"/>
        <main>
          <h1 class="unseen"><xsl:value-of select="Title"/></h1>
          <figure data-picture="{CurrentImagePageNumber}" style="--w:{ImageWidth};--h:{ImageHeight}">
            <xsl:call-template name="picture-steps-and-photo"/>
            <figcaption>
              <xsl:call-template name="tags"><xsl:with-param name="tags" select="ImageTags"/><xsl:with-param name="withNames" select="true()"/></xsl:call-template>
            </figcaption>
          </figure>
        </main>
      </xsl:for-each>
      <xsl:call-template name="footer"/>
    </body>
  </html>
</xsl:template>
</xsl:stylesheet>
